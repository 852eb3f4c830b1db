// A screen share and a secret code on the screen exclude each other: whichever came first refuses the other.

export const CAPTURE_LIVE_ERROR = 'screen share live'

let captureLive = false
let linkQrUp = false
let codeWindowOpen = () => false

export function setSecretWindowProbe(probe: () => boolean): void {
  codeWindowOpen = probe
}

/** Ask again after every wait: a share can start while the vault works. */
export const secretCodeWindowAllowed = (): boolean => !captureLive

/** False while a code is on the screen; true also notes that a capture is live. */
export function displayCaptureAllowed(): boolean {
  if (linkQrUp || codeWindowOpen()) return false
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
