const REF_FIELDS = [
  'nonce',
  'requestId',
  'reportId',
  'botId',
  'userId',
  'payoutId',
  'code',
  'messageId',
  'eventId',
  'channelId',
  'roleId',
  'communityId',
] as const

type RefField = (typeof REF_FIELDS)[number]

/** These are refused by one field alone, and without a `ref` when they lack it. */
const OWN_REF_FIELDS = new Map<unknown, readonly RefField[]>([
  ['leave-request', ['nonce']],
  ['sick-report', ['userId']],
  ['schedule-deviation-set', ['userId']],
  ['schedule-change-request', []],
])

/** The `ref` with which the service refuses a frame: its nonce, else the id of what it is about. */
export const refusalRef = (frame: { [Field in RefField | 'type']?: unknown }): string | undefined =>
  (OWN_REF_FIELDS.get(frame.type) ?? REF_FIELDS).map((field) => frame[field]).find((value) => typeof value === 'string')
