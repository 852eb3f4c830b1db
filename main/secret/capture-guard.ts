// A screen share and the phone's sign-in code exclude each other: whichever came first refuses the other.

const CAPTURE_LIVE_ERROR = 'screen share live'

let captureLive = false
let linkQrUp = false

/** False while a code is on the screen; true also notes that a capture is live. */
export function displayCaptureAllowed(): boolean {
  if (linkQrUp) return false
  captureLive = true
  return true
}

export function noteCaptureEnded(): void {
  captureLive = false
}

/** Throws when the code is to show while a capture is live. */
export function setLinkQrUp(on: boolean): void {
  if (on && captureLive) throw new Error(CAPTURE_LIVE_ERROR)
  linkQrUp = on
}

/** Returns whether the previous page was showing the sign-in link code. */
export function noteMainDocumentGone(): boolean {
  const wasUp = linkQrUp
  captureLive = false
  linkQrUp = false
  return wasUp
}
