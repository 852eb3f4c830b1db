type EnvelopeErrorKind = 'parse' | 'state' | 'order' | 'chunk-size' | 'auth' | 'incomplete'

/** A media object or its key is broken. Unlike a temporary failure, trying again can't help. */
export class EnvelopeError extends Error {
  override readonly name = 'EnvelopeError'
  readonly kind: EnvelopeErrorKind

  constructor(kind: EnvelopeErrorKind, message: string) {
    super(message)
    this.kind = kind
  }
}
