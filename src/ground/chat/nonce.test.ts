/*
 * Checks that the salt keeps eight base-36 digits for the lowest and highest random values.
 */
import { expect, test } from 'vitest'
import { mintSendNonce } from './nonce.ts'

test('a nonce keeps its shape at both ends of the random range', () => {
  expect(mintSendNonce('', 1, 36 ** 2, () => 0)).toBe('100-1-00000000')
  expect(mintSendNonce('g', 36, 35, () => 1 - 2 ** -53)).toBe('gz-10-e13wu1of')
})
