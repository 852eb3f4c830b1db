import { b64u, utf8Strict } from './bytes.ts'
import { ensure, type SecretErrorKind } from './error.ts'

/** A cursor over bytes. Every failure is a `SecretError` of the reader's kind. */
export class Reader {
  readonly #bytes: Uint8Array
  readonly #kind: SecretErrorKind
  #at = 0

  constructor(bytes: Uint8Array, kind: SecretErrorKind = 'bad-roster') {
    this.#bytes = bytes
    this.#kind = kind
  }

  get remaining(): number {
    return this.#bytes.length - this.#at
  }

  /** Always a copy, also of a Node buffer, whose `slice` shares its memory. */
  take(size: number): Uint8Array {
    ensure(size <= this.remaining, this.#kind, 'truncated')
    this.#at += size
    return new Uint8Array(this.#bytes.subarray(this.#at - size, this.#at))
  }

  /** The next bytes as base64url. */
  b64(size: number): string {
    return b64u(this.take(size))
  }

  u8(): number {
    return this.#unsigned(1)
  }

  u16(): number {
    return this.#unsigned(2)
  }

  u32(): number {
    return this.#unsigned(4)
  }

  u64(): number {
    const value = this.#unsigned(8)
    ensure(Number.isSafeInteger(value), this.#kind, 'u64 out of range')
    return value
  }

  str(): string {
    return utf8Strict(this.take(this.u16()), this.#kind)
  }

  str4(): string {
    return utf8Strict(this.take(this.u32()), this.#kind)
  }

  list<Item>(count: number, read: (reader: Reader) => Item): Item[] {
    return Array.from({ length: count }, () => read(this))
  }

  end(): void {
    ensure(this.remaining === 0, this.#kind, 'trailing bytes')
  }

  #unsigned(size: number): number {
    return this.take(size).reduce((value, byte) => value * 256 + byte, 0)
  }
}
