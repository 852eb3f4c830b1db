// Which notes above a secret thread each account has dismissed. An entry is a peer's id, or that and a key change.
import { isRecord } from '../../../shared/json.ts'
import { SECRET_LIMITS_LINE_REMEMBERED } from '../../../shared/secret/limits.ts'
import { keepLineDismissal } from '../../../shared/secret/message/vouched-line.ts'
import { readStored, SK, writeStored, writeText } from '../../ground/prefs/index.ts'

/**
 * A stored value that isn't a record counts as empty, so the lookups by account always have an
 * object to read.
 */
const readRecord = () => readStored(SK.secretLimitsLineDismissed, (value) => (isRecord(value) ? value : {}))

function entriesOf(userId: string): string[] {
  const list = readRecord()[userId]
  return Array.isArray(list) ? list.filter((entry) => typeof entry === 'string') : []
}

export const secretLimitsLineDismissed = (userId: string, entry: string): boolean => entriesOf(userId).includes(entry)

export function dismissSecretLimitsLine(userId: string, entry: string): void {
  // The new entry goes last and the slice keeps the tail, so the oldest dismissals drop out first
  // once the limit is passed. Lists of other accounts are written back as they were.
  const entries = [...entriesOf(userId).filter((stored) => keepLineDismissal(stored, entry)), entry]
  writeStored(SK.secretLimitsLineDismissed, {
    ...readRecord(),
    [userId]: entries.slice(-SECRET_LIMITS_LINE_REMEMBERED),
  })
}

/**
 * Removes the dismissals of all accounts, since they share one key.
 */
export const clearSecretLimitsLines = (): void => void writeText(SK.secretLimitsLineDismissed, null)
