// What a hello means for an approver's run.

import type { HelloRefusal, HelloResult } from '../../../../bridge/secret-records.ts'
import { orNull } from '../../../../shared/secret/error.ts'
import { SECRET_MAX_DEVICES, SECRET_PROVISION_MAX_BAD_MACS } from '../../../../shared/secret/limits.ts'
import { provisionBytes } from '../../../../shared/secret/provisioning/frame.ts'
import { approverCheckHello, approverCheckHelloV2 } from '../../../../shared/secret/provisioning/hello.ts'
import type { RosterDevice } from '../../../../shared/secret/roster/types.ts'
import type { PinnedRecord } from '../record.ts'
import { isBurned } from '../retired.ts'
import type { ApprovingRun, ProvenHello } from '../run.ts'

/** Of all sessions together. */
const RUN_BAD_TOTAL = 4 * SECRET_PROVISION_MAX_BAD_MACS

/** Every kind but "bad" ends the run. */
export type Rejection = Exclude<HelloResult, { kind: 'ok' }>

const BAD = { kind: 'bad' } as const

function checkV1({ run }: ApprovingRun, data: string): ProvenHello | null {
  const checked = orNull(() => approverCheckHello(run, data))
  return checked && { ...checked.hello, nSdId: checked.nSdId, transcript: checked.transcript }
}

function checkV2({ run, pair }: ApprovingRun, data: string): ProvenHello | null {
  const bytes = provisionBytes(data)
  return bytes && approverCheckHelloV2({ ...run, flow: pair ? 'pair' : run.flow, ticket: pair?.ticket ?? '' }, bytes)
}

const isExpected = ({ expectFrom, toSdId }: ApprovingRun, from: string, { nSdId }: ProvenHello) =>
  (expectFrom ?? from) === from && (toSdId ?? nSdId) === nSdId

function countBad(run: ApprovingRun, from: string): Rejection {
  run.bad.set(from, (run.bad.get(from) ?? 0) + 1)
  return ++run.badTotal >= RUN_BAD_TOTAL ? { kind: 'closed' } : BAD
}

/** The hello when it may be accepted. Counts a bad one on the run. */
export function judgeHello(run: ApprovingRun, from: string, data: string): ProvenHello | Rejection {
  if ((run.bad.get(from) ?? 0) >= SECRET_PROVISION_MAX_BAD_MACS) return BAD
  const asV1 = checkV1(run, data)
  if (run.v2 && asV1 && isExpected(run, from, asV1)) return { kind: 'refused', reason: 'needs-update' }
  const hello = run.v2 ? checkV2(run, data) : asV1
  if (!hello) return countBad(run, from)
  if (!run.hello) return isExpected(run, from, hello) ? hello : countBad(run, from)

  if (run.consented) return BAD
  // A second device knows the run's secret, so someone else has seen the code.
  if (hello.nSdId !== run.hello.nSdId) return { kind: 'compromised' }
  return !run.asking && isExpected(run, from, hello) ? hello : BAD
}

/** Why the own head can't be followed by one that also lists this device. */
export function refusalOf(
  record: PinnedRecord,
  { sdId, xPub }: Pick<RosterDevice, 'sdId' | 'xPub'>,
): HelloRefusal | null {
  const { devices, removed } = record.ownPin
  if ([...devices, ...removed].some((known) => known.sdId === sdId) || isBurned(record, sdId)) return 'known'
  if (devices.length >= SECRET_MAX_DEVICES) return 'full'
  return devices.some((listed) => listed.xPub === xPub) ? 'duplicate-key' : null
}
