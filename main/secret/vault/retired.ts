// Keys that are set aside, and device ids that are burnt.

import { orNull } from '../../../shared/secret/error.ts'
import { openSignedRoster } from '../../../shared/secret/roster/signed.ts'
import { deviceSecrets, sdIdOf } from './keys.ts'
import type { RetiredEntry, SecretAccountRecord } from './record.ts'

/** Of entries with an AIK, and as many without. */
const RETIRED_MAX = 8
const BURNED_MAX = 64

export function retire(
  record: SecretAccountRecord,
  fields: Omit<RetiredEntry, 'at'>,
  now: number,
): SecretAccountRecord {
  const all = [...(record.retired ?? []), { ...fields, at: now }]
  const newest = (withAik: boolean) => all.filter(({ aikSk }) => Boolean(aikSk) === withAik).slice(-RETIRED_MAX)
  return { ...record, retired: [...newest(false), ...newest(true)] }
}

export const withoutPending = ({ pendingAikSk, pendingKind, pendingRequest, ...record }: SecretAccountRecord) => record

/** The request may be on the server with only its answer lost, so its key is kept. */
export function retirePending(record: SecretAccountRecord, now: number): SecretAccountRecord {
  const { pendingAikSk: aikSk, pendingRequest } = record
  if (!aikSk) return record
  return withoutPending(
    retire(record, { ...deviceSecrets(record), aikSk, pending: true, link: pendingRequest?.link }, now),
  )
}

/** The chosen entries keep only their device keys and their time. */
export function stripRetired(
  record: SecretAccountRecord,
  chosen: (entry: RetiredEntry) => unknown,
): SecretAccountRecord {
  const strip = (entry: RetiredEntry) =>
    entry.aikSk && chosen(entry) ? { ...deviceSecrets(entry), at: entry.at } : entry
  return { ...record, retired: record.retired?.map(strip) }
}

/** A refused restore leaves a copy of the held AIK, which a replay of its chain could bring back after a change of keys. */
export const dropRetiredAiks = (record: SecretAccountRecord) =>
  stripRetired(record, (entry) => !entry.pending || entry.aikSk === record.aikSk)

export const isBurned = ({ burnedSdIds = [] }: SecretAccountRecord, sdId: string): boolean => burnedSdIds.includes(sdId)

/** No burnt device id regains an AIK from the retired list. */
export const stripBurned = (record: SecretAccountRecord) =>
  stripRetired(record, (entry) => isBurned(record, sdIdOf(entry)))

/** The new list for `burnedSdIds`. */
export const burn = ({ burnedSdIds = [] }: SecretAccountRecord, sdIds: readonly string[]): string[] =>
  [...new Set([...burnedSdIds, ...sdIds])].slice(-BURNED_MAX)

/** Whether the pending request is a version-1 roster that lists the device. */
export function requestLists({ pendingRequest, userId }: SecretAccountRecord, sdId: string): boolean {
  const opened = orNull(() => openSignedRoster(pendingRequest, userId))
  return opened?.roster.devices.some((device) => device.sdId === sdId) ?? false
}

/** Takes the entry out of the list, and makes its keys and its AIK the record's own. */
export const takeRetired = (record: SecretAccountRecord, entry: RetiredEntry): SecretAccountRecord => ({
  ...record,
  ...deviceSecrets(entry),
  aikSk: entry.aikSk,
  retired: record.retired?.filter((other) => other !== entry),
})
