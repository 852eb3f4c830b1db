// What the main process hands to the pages of the code windows. They answer only by navigating, which never loads.

/** The fragment of the pop-out page's address. */
export type CodeView = 'secret-join' | 'secret-qr' | 'secret-restore'

export interface SecretJoinText {
  windowTitle: string
  title: string
  lead: string
  digits: string[]
  /** Empty when no keys are replaced. */
  takeover: string
  foot: string
  cancel: string
  ok: string
}

export interface AnswerAddress {
  answerBase: string
  nonce: string
}

export interface JoinPayload extends SecretJoinText, AnswerAddress {
  theme: 'light' | 'dark'
  armMs: number
}

export interface QrPayload {
  /** Empty once the code has ended. */
  qr: string
  title: string
  body: string
  /** Empty when no numbers are shown. */
  ownLabel: string
  own: string
  hidden: string
  code?: string
  copy?: { label: string; url: string }
}

export interface RestorePayload extends AnswerAddress {
  title: string
  body: string
  label: string
  ok: string
  cancel: string
  error: string
  value: string
}

/** The functions that the views put on the page's global object. */
export interface CodeViewEntries {
  __palvorinSecretJoin(payload: JoinPayload): { height: number } | null
  __palvorinSecretJoinRearm(): void
  __palvorinSecretQr(payload: QrPayload): void
  __palvorinSecretRestore(payload: RestorePayload): void
}

export const answerUrl = ({ answerBase, nonce }: AnswerAddress, answer: 'finish' | 'cancel' | 'copy' | 'submit') =>
  `${answerBase}/${answer}/${nonce}`
