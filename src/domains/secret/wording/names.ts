import { isolate } from '../../../../shared/bidi.ts'

/** What the rest of the program says of secret chats. It stands apart because the start needs none of the other texts. */
export const SECRET_CHAT = {
  marker: 'Secret chat',
  place: (name: string) => `the secret chat with ${isolate(name)}`,
  start: 'Start a secret chat',
  open: 'Open the secret chat',
  notificationBody: 'Secret message',
  notice: (name: string) => `${isolate(name)} · Secret message`,
}
