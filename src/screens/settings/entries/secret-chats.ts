import { LIMITS_HINT, secretHistoryText, secretPaneText, secretThreadText } from '../../../domains/secret/index.ts'
import { section } from './entry.ts'

const { thisDevice, devices, approve, reset } = secretPaneText('computer')
const history = secretHistoryText('computer')

export const SECRET_CHATS_ENTRIES = [
  ...section('secretChats', undefined, [
    {
      id: 'secretChats.thisDevice',
      label: thisDevice.label,
      hintVaries: true,
      gate: 'secretChats',
      keywords: ['end-to-end', 'encrypted', 'encryption', 'e2ee', 'set up', 'numbers', 'fingerprint', 'restore'],
    },
  ]),
  ...section('secretChats', devices.title, [
    {
      id: 'secretChats.devices',
      label: devices.label,
      hintVaries: true,
      gate: 'secretCertified',
      keywords: ['remove', 'revoke', 'trusted', 'laptop', 'phone'],
    },
  ]),
  ...section('secretChats', approve.title, [
    {
      id: 'secretChats.approve',
      label: approve.label,
      hint: approve.hint,
      gate: 'secretCertified',
      keywords: ['add', 'new computer', 'type its code'],
    },
  ]),
  ...section('secretChats', history.section, [
    {
      id: 'secretChats.recovery',
      label: history.recovery.label,
      hint: history.recovery.hint,
      gate: 'secretV2Certified',
      keywords: ['backup', 'back up', 'restore', 'recovery code'],
    },
    {
      id: 'secretChats.pair',
      label: history.pair.label,
      hint: history.pair.hint,
      gate: 'secretV2Certified',
      keywords: ['pair', 'qr', 'scan', 'android', 'mobile'],
    },
    {
      id: 'secretChats.lost',
      label: history.lost.label,
      hint: history.lost.hint,
      gate: 'secretV2Certified',
      keywords: ['theft', 'hacked', 'compromised', 'change keys'],
    },
  ]),
  ...section('secretChats', reset.title, [
    {
      id: 'secretChats.startFresh',
      label: reset.label,
      hintVaries: true,
      gate: 'secretChats',
      keywords: ['reset', 'start over', 'identity', 'safety number'],
    },
  ]),
  ...section('secretChats', 'About', [
    {
      id: 'secretChats.limits',
      label: secretThreadText('computer').limits.title,
      hint: LIMITS_HINT,
      gate: 'secretChats',
      keywords: [
        'limitations',
        'what the server sees',
        'warnings',
        'don’t show again',
        'show again',
        'end-to-end',
        'secret chats',
      ],
    },
  ]),
]
