export type SecretErrorKind =
  'bad-input' | 'bad-roster' | 'bad-sig' | 'bad-chain' | 'bad-seal' | 'bad-envelope' | 'bad-provision'

/** The one error of the secret-chat formats. Callers tell failures apart by `kind`. */
export class SecretError extends Error {
  override readonly name = 'SecretError'
  readonly kind: SecretErrorKind

  constructor(kind: SecretErrorKind, message: string) {
    super(message)
    this.kind = kind
  }
}

/** A restore that keeps a full list of devices. Only the text of an error reaches the page. */
export const NO_ROOM_ERROR = 'no room for this device'

export function ensure(rule: unknown, kind: SecretErrorKind, message: string): asserts rule {
  if (!rule) throw new SecretError(kind, message)
}

/** For the functions that must not throw at hostile input: any failure of `step` is null. */
export function orNull<Value>(step: () => Value): Value | null {
  try {
    return step()
  } catch {
    return null
  }
}
