import type { CallLinkAction, CallToastOptions } from '../../bridge/records.ts'
import { callLinkOf } from './link-forms.ts'

const BUTTONS = [
  ['Decline', 'decline'],
  ['Voice', 'accept'],
  ['Video', 'accept-video'],
] as const

/** Control characters, halves of a pair and the two non-characters: one of them in a name spoils the whole markup. */
const NOT_IN_MARKUP = /[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu

const escaped = (text: string) =>
  text
    .replace(NOT_IN_MARKUP, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')

/** The incoming call in Windows' toast schema. The toast and each of its buttons open a link of ours. */
export function callMarkup({ title, body, roomId, fromUserId }: Required<CallToastOptions>, token: string): string {
  const link = (action: CallLinkAction['action']) => escaped(callLinkOf({ action, roomId, fromUserId }, token))
  return [
    `<toast scenario="incomingCall" activationType="protocol" launch="${link('open')}">`,
    '<visual><binding template="ToastGeneric">',
    `<text>${escaped(title)}</text><text>${escaped(body)}</text>`,
    '</binding></visual>',
    '<audio silent="true"/>',
    '<actions>',
    ...BUTTONS.map(
      ([label, does]) => `<action content="${label}" activationType="protocol" arguments="${link(does)}"/>`,
    ),
    '</actions>',
    '</toast>',
  ].join('')
}
