import { useMemo } from 'react'
import { encodeQr, QR_MODULE_FILL } from './qr.ts'

interface QrCodeProps {
  value: string
  size?: number
  ariaLabel?: string
}

/** Dark on its own white card in both themes, since that is what cameras read. */
export function QrCode({ value, size = 168, ariaLabel = 'QR code linking to the app download' }: QrCodeProps) {
  const qr = useMemo(() => encodeQr(value), [value])
  if (!qr) {
    return (
      <div className="qr failed" style={{ width: size, height: size }}>
        Couldn't generate a code — use the link below.
      </div>
    )
  }
  return (
    <svg
      className="qr"
      role="img"
      aria-label={ariaLabel}
      width={size}
      height={size}
      viewBox={qr.viewBox}
      shapeRendering="crispEdges"
    >
      <path d={qr.path} style={{ fill: QR_MODULE_FILL }} />
    </svg>
  )
}
