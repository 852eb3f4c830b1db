import { type SecretSyncController, type SecretSyncState, secretHistoryText } from '../../../domains/secret/index.ts'
import type { RunAct } from '../use-act.ts'
import { HERE } from '../words.ts'

export const HISTORY = secretHistoryText(HERE)

export interface SectionProps {
  state: SecretSyncState
  actions: SecretSyncController
  /** No change may be started now. */
  busy: boolean
  act: RunAct
}

/** Until the server has said, only what this install knows. */
export const hasIdentity = ({ status, vault }: SecretSyncState) => status?.hasIdentity ?? vault?.kind === 'certified'

/** The vault's report, if this install has keys but can't read the secret chats. */
export const uncertifiedOf = ({ vault }: SecretSyncState) => (vault?.kind === 'device' ? vault : null)
