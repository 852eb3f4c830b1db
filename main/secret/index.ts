// What the rest of the main process asks of the secret-chat vault.

export {
  displayCaptureAllowed,
  noteCaptureEnded,
  noteMainDocumentGone,
  setLinkQrUp,
  setSecretWindowProbe,
} from './capture-guard.ts'
export { endSecretDialogs, noteSecretSignUp, secretVaultBoundTo, unbindSecretVault } from './host.ts'
export { inputHeld, onInputHoldChange } from './input-hold.ts'
export { clearCopiedCodeOnQuit, secretWindowOpen, secretWindowSourcePrefixes } from './windows/index.ts'
