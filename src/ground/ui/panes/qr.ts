import { encode } from 'uqr'

const QR_QUIET_ZONE = 4 // modules; what the standard asks for
export const QR_MODULE_FILL = 'var(--qr-ink)' // dark in both themes

export interface QrDrawing {
  /** One 1 by 1 square for each dark module. */
  path: string
  moduleCount: number
  viewBox: string
}

/** Null for a text that no code can hold. */
export function encodeQr(text: string): QrDrawing | null {
  try {
    const { data, size } = encode(text, { ecc: 'M', border: 0 })
    const squares = data.flatMap((row, y) => row.map((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : '')))
    const edge = size + 2 * QR_QUIET_ZONE
    return { path: squares.join(''), moduleCount: size, viewBox: `${-QR_QUIET_ZONE} ${-QR_QUIET_ZONE} ${edge} ${edge}` }
  } catch {
    return null
  }
}
