/*
 * Turns platform names into codes and back by their position in one list. New names must go at the
 * end, or existing codes change their meaning.
 */
import { ensure } from './error.ts'

/** In the order of their codes, which start at 1. */
export const SECRET_PLATFORMS = ['desktop', 'android'] as const

export type SecretPlatform = (typeof SECRET_PLATFORMS)[number]

export function platformCode(name: SecretPlatform): number {
  const code = SECRET_PLATFORMS.indexOf(name) + 1
  // An unknown name has index -1 and so gives 0, which is no code.
  ensure(code > 0, 'bad-input', 'platform')
  return code
}

export function platformFromCode(code: number): SecretPlatform {
  const name = SECRET_PLATFORMS[code - 1]
  // Codes 0 and 3 both fall outside the list and read undefined.
  ensure(name, 'bad-roster', 'platform')
  return name
}
