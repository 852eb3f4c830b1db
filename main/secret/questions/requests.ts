export interface NamedDevice {
  label: string
  platform: string
}

export const named = ({ label, platform }: NamedDevice): NamedDevice => ({ label, platform })

type Digits = readonly string[]

/** The facts of a question. Its words are chosen in the main process, so the page can't change what is asked. */
export type SecretConfirmRequest =
  | { kind: 'create' }
  | (NamedDevice & { kind: 'approve'; fingerprint: Digits; own: Digits; via: 'code' | 'link' | 'pair' | 'scan' })
  | { kind: 'join'; approver: Digits; takeover?: boolean }
  | (NamedDevice & { kind: 'remove' })
  | { kind: 'lost'; lost: readonly NamedDevice[]; kept: readonly NamedDevice[] }
  | { kind: 'leave'; lastDevice: boolean }
  | { kind: 'recovery-save'; replace: boolean }
  | { kind: 'recovery-remove' }
  | (NamedDevice & { kind: 'restore'; others: readonly NamedDevice[]; stale: boolean; oldClaims: readonly string[] })
  | { kind: 'reset'; certified: boolean }
  | { kind: 'wipe'; sole: boolean }
  | { kind: 'verify'; contactId: string; safety: Digits; scanned?: boolean }
  | { kind: 'accept'; contactId: string; safety: Digits; linked?: boolean }
  | { kind: 'repin'; contactId: string; safety: Digits }

/** False is a no. A yes is true, but for "restore", where it is the choice made. */
export type SecretConfirmAnswer = boolean | { removeOthers: boolean }

export type SecretConfirm = (request: SecretConfirmRequest) => Promise<SecretConfirmAnswer>
