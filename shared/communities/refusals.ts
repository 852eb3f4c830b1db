const REF_FIELDS = ['nonce', 'botId', 'userId', 'code', 'messageId', 'channelId', 'roleId', 'communityId'] as const

/** The `ref` with which the service refuses a frame: its nonce, else the id of what it is about. */
export const refusalRef = (frame: { [Field in (typeof REF_FIELDS)[number] | 'type']?: unknown }): string | undefined =>
  REF_FIELDS.map((field) => frame[field]).find((value) => typeof value === 'string')
