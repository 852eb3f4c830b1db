import type { GroupRecord } from '../../domains/groups/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

export const GroupThreadHost = laterScreen<{
  group: GroupRecord
  selfId: string
  onJoinCall?(groupId: string): void
  onAddPeople?(groupId: string): void
  onClose?(): void
}>()
