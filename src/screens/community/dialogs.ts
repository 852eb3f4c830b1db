/*
 * Declares three dialogs through laterScreen, giving only the props of each, so that this module
 * imports none of the components themselves.
 */
import type { CommunityKind } from '../../domains/communities/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

export const CreateCommunityModal = laterScreen<{
  onCreate(name: string | undefined, kind: CommunityKind): void
  onCancel(): void
  onStartGroup?(): void
}>()

export const JoinCommunityModal = laterScreen<{ initialCode?: string; onClose(): void; onJoined(): void }>()

export const AddBotModal = laterScreen<{ botId: string; requestedPerms?: number; onClose(): void }>()
