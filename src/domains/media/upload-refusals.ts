/*
 * Turns the server's refusal of an upload into the sentence that the person reads. A full quota
 * gets a text built from the refusal's own numbers, and other reasons are looked up in a fixed
 * table.
 */
import { formatBytes } from '../../../shared/media/labels.ts'
import type { UploadRefusal } from './prepared.ts'

/**
 * Stands in for a reason that the table doesn't list.
 */
const REFUSED = 'The server wouldn’t take these attachments. They’re still here if you want to try again.'

const REFUSAL_TEXTS = new Map([
  [
    'ceiling',
    'The server’s storage is full for everyone right now. Your attachments are still here — try again later.',
  ],
  ['rate', 'You’ve uploaded a lot today. Your attachments are still here — try again later.'],
  ['storage-off', 'This server isn’t taking attachments right now. Your attachments are still here.'],
  ['too-large', 'One of these is too large for the server.'],
  [
    'channel-key',
    'Couldn’t get this channel’s picture key right now. Your attachments are still here; try again in a moment.',
  ],
  [
    'kind-off',
    'This server isn’t taking some of these right now (files, videos or notes). Remove them to send the rest.',
  ],
  ['direct-off', 'Direct only isn’t available right now. Pick 30 days or 1 day to send these.'],
])

export function storageFullText({ usedBytes, quotaBytes }: UploadRefusal): string {
  // Compares with undefined, so a count of 0 bytes is still shown. If either number is absent,
  // both are left out.
  if (usedBytes === undefined || quotaBytes === undefined) return 'Your server storage is full.'
  return `Your server storage is full (${formatBytes(usedBytes)} of ${formatBytes(quotaBytes)} used).`
}

/**
 * The quota case comes before the lookup because its text depends on the refusal's numbers, which
 * a fixed table can't hold.
 */
export const mediaUploadRefusedText = (refusal: UploadRefusal): string =>
  refusal.reason === 'quota'
    ? `${storageFullText(refusal)} Send as 1 day, or remove older server copies under Images in Settings.`
    : (REFUSAL_TEXTS.get(refusal.reason) ?? REFUSED)
