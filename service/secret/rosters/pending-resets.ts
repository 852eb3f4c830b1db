import type { SignedRoster } from '../../../shared/secret/roster/types.ts'
import type { Frozen } from '../../store/frozen.ts'
import { storedTable } from '../../store/table.ts'
import type { Head } from '../identities.ts'

/** A fresh start that no listed device vouched for. */
export type PendingReset = Frozen<{
  resetId: string
  landsAt: number
  /** The login that asked. */
  sessionId: string
  head: Head
  signed: SignedRoster
}>

/** By account. */
export const pendingResets = storedTable<PendingReset>('secret-pending-resets')
