/** Why a message did not open, and whether that is a sign of tampering. The others may pass or are out of reach. */
const RED = {
  'bad-header': true,
  'wrong-thread': true,
  untrusted: true,
  'unknown-device': true,
  'bad-sig': true,
  'bad-commit': true,
  'bad-ct': true,
  'bad-payload': true,
  stale: false,
  earlier: false,
  forgotten: false,
  pending: false,
  'no-key': false,
  'not-for-device': false,
} as const

export type OpenFailure = keyof typeof RED

export const isRedFailure = (reason: OpenFailure): boolean => RED[reason]
