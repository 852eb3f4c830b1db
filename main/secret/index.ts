// What the rest of the main process asks of the secret-chat vault. There is no vault yet, so it is bound to nobody
// and has no window open.

export { displayCaptureAllowed, noteCaptureEnded, noteMainDocumentGone, setLinkQrUp } from './capture-guard.ts'

/** The user the vault is bound to in this run. */
export const secretVaultBoundTo = (): string | null => null

/** At sign-out, and when another person signs in. */
export function unbindSecretVault(): void {}

/** The account was signed up from this install in this run. */
export function noteSecretSignUp(_userId: string): void {}

/** How the screen-source ids of the open code windows begin. */
export const secretWindowSourcePrefixes = (): string[] => []

/** Takes a copied secret code off the clipboard before its timer would. */
export function clearCopiedCodeOnQuit(): void {}

/** True while a confirmation or code window holds the input. */
export const inputHeld = (): boolean => false

/** Returns the function that stops watching. */
export function onInputHoldChange(_watcher: (held: boolean) => void): () => void {
  return () => {}
}
