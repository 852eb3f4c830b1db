import type { ServerFrame } from '../../../shared/frames/index.ts'

/** Plain and secret direct messages share their frame types; this tells them apart. */
export function isSecretDmFrame(frame: ServerFrame): boolean {
  switch (frame.type) {
    case 'dm':
      return Boolean(frame.message.envelope)
    case 'dm-edited':
      return Boolean(frame.envelope)
    case 'dm-history':
    case 'dm-pins':
    case 'dm-typing':
    case 'dm-receipt':
      return frame.secret === true
    case 'read-elsewhere':
      return frame.kind === 'dm' && frame.secret === true
    default:
      return false
  }
}
