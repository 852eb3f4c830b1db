/*
 * Turns a notice about the account's media keys into the sentence that the person reads, with
 * plainer words where the platform or label is missing.
 */
import { isolate } from '../../../shared/bidi.ts'

export type MediaKeyNotice = { kind: 'conflict' } | { kind: 'added'; label?: string; platform?: string }

const CONFLICT_TEXT =
  "Pictures sent from now on can't be opened on this sign-in. Sign out and back in to fix it — and if you didn't " +
  'just sign in somewhere else, change your password.'

const DEVICE_WORDS = new Map([
  ['android', 'Android'],
  ['desktop', 'desktop app'],
])

/**
 * A label of only spaces counts as none: with "android" the sentence begins "A new Android", and
 * with an unknown platform "A new device".
 */
export function mediaKeyNoticeText(notice: MediaKeyNotice): string {
  if (notice.kind === 'conflict') return CONFLICT_TEXT
  const device = DEVICE_WORDS.get(notice.platform ?? '') ?? 'device'
  const label = notice.label?.trim()
  const subject = label ? `${isolate(label)} (${device})` : `A new ${device}`
  return `${subject} just signed in to your account and can now open your pictures. Not you? Sign it out in Settings › Devices.`
}
