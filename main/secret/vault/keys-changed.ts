// The person's answer to "were the account's keys changed on another of your devices?".

import { dropAlerts } from './alert-list.ts'
import type { SecretAccountRecord } from './record.ts'

const DISOWNED_MAX = 16

/**
 * Repeats keep their first place, and the slice drops the oldest. With 16 stored, a new AIK pushes
 * out the first.
 */
export const withDisowned = (record: SecretAccountRecord, aiks: readonly string[]): SecretAccountRecord => ({
  ...record,
  keysChangedNo: [...new Set([...(record.keysChangedNo ?? []), ...aiks])].slice(-DISOWNED_MAX),
})

/** A no also disowns the AIKs that followed; a yes never covers more than one. */
function aiksAnswered(record: SecretAccountRecord, yes: boolean, named: string | undefined): string[] {
  const open = (record.b2Alerts ?? []).filter(({ kind }) => kind === 'keys-changed').map(({ key }) => key)
  const aik = named ?? open.at(-1) ?? record.awaitingKey?.aikPub ?? record.ownPin?.aikPub
  if (!aik) return []
  // A yes without a name is ambiguous when two or more alerts are open. It then answers nothing,
  // and the record comes back unchanged.
  if (yes) return named || open.length <= 1 ? [aik] : []
  if (!open.includes(aik)) return [aik]
  // With A, B and C open in that order, a no to B disowns B and C, and a no without a name disowns
  // all three.
  return named ? open.slice(open.indexOf(aik)) : open
}

export function answerKeysChanged(record: SecretAccountRecord, yes: boolean, named?: string): SecretAccountRecord {
  const aiks = aiksAnswered(record, yes, named)
  if (aiks.length === 0) return record
  const { awaitingKey, keysChangedNo } = record
  const listed = yes
    ? { ...record, keysChangedNo: keysChangedNo?.filter((aik) => !aiks.includes(aik)) }
    : withDisowned(record, aiks)
  const answered = dropAlerts(listed, ({ kind, key }) => kind === 'keys-changed' && aiks.includes(key))
  if (!awaitingKey || !aiks.includes(awaitingKey.aikPub)) return answered
  // Exactly one of `ok` and `no` is set, so a new answer clears the earlier one.
  return { ...answered, awaitingKey: { ...awaitingKey, ok: yes || undefined, no: !yes || undefined } }
}
