// Base32 for codes that people read and type: no U, and I, L and O are read as the digits they look like.

const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'
const CHAR_BITS = 5

const bitsOf = (values: Iterable<number>, width: number) =>
  Array.from(values, (value) => value.toString(2).padStart(width, '0')).join('')

/** `count` numbers of `width` bits each, the most significant first. Missing bits are zero. */
const numbersOf = (bits: string, width: number, count: number) =>
  Array.from({ length: count }, (_, at) =>
    Number.parseInt(bits.slice(at * width, (at + 1) * width).padEnd(width, '0'), 2),
  )

/** The first `length` characters; bits beyond them are not written. */
export const toCrockford = (bytes: Uint8Array, length: number): string =>
  numbersOf(bitsOf(bytes, 8), CHAR_BITS, length)
    .map((value) => ALPHABET[value])
    .join('')

/** A typed code in its plain spelling, or null if it holds a character that no code has. */
export function plainCrockford(typed: string): string | null {
  const plain = typed.toUpperCase().replace(/[\s-]/g, '').replace(/[IL]/g, '1').replaceAll('O', '0')
  return Array.from(plain).every((char) => ALPHABET.includes(char)) ? plain : null
}

/** Of a code in its plain spelling. A last byte that is not full ends in zero bits. */
export function fromCrockford(plain: string): Uint8Array {
  const values = Array.from(plain, (char) => ALPHABET.indexOf(char))
  return Uint8Array.from(numbersOf(bitsOf(values, CHAR_BITS), 8, Math.ceil((plain.length * CHAR_BITS) / 8)))
}

export const inGroupsOfFour = (plain: string): string => plain.replace(/.{4}(?=.)/g, '$&-')
