import type { VaultAlert, VaultAlertKind } from '../../../bridge/secret-records.ts'
import type { SecretAccountRecord } from './record.ts'

const ALERTS_MAX = 64
/** The server can raise these at will. Each has a small cap of its own, and they go first from a full list. */
const FORGEABLE: readonly VaultAlertKind[] = ['evicted', 'failed-seal']
const FORGEABLE_MAX = 8

/** "keys-changed" goes last: without its alert, the question could never be answered with a yes. */
function surplus(alerts: readonly VaultAlert[]): VaultAlert | undefined {
  const forgeable = FORGEABLE.map((kind) => alerts.filter((alert) => alert.kind === kind))
  const flood = forgeable.find(({ length }) => length > FORGEABLE_MAX)
  if (flood || alerts.length <= ALERTS_MAX) return flood?.[0]
  return forgeable.flat()[0] ?? alerts.find(({ kind }) => kind !== 'keys-changed') ?? alerts[0]
}

function trimmed(alerts: readonly VaultAlert[]): readonly VaultAlert[] {
  const dropped = surplus(alerts)
  return alerts.filter((alert) => alert !== dropped)
}

/** The same record when the alert is open already. */
export function addAlert<Record extends SecretAccountRecord>(
  record: Record,
  kind: VaultAlertKind,
  key: string,
  now: number,
): Record {
  const { b2Alerts = [] } = record
  if (b2Alerts.some((alert) => alert.kind === kind && alert.key === key)) return record
  return { ...record, b2Alerts: trimmed([...b2Alerts, { kind, key, at: now }]) }
}

export const dropAlerts = (
  record: SecretAccountRecord,
  chosen: (alert: VaultAlert) => boolean,
): SecretAccountRecord => ({
  ...record,
  b2Alerts: record.b2Alerts?.filter((alert) => !chosen(alert)),
})
