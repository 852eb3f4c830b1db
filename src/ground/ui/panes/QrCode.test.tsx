import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { QrCode } from './index.ts'
import { encodeQr } from './qr.ts'

test('a code is the smallest at level M, with its quiet zone outside the grid', () => {
  // The smallest code holds 14 bytes at that level.
  expect(encodeQr('x'.repeat(14))).toMatchObject({ moduleCount: 21, viewBox: '-4 -4 29 29' })
  expect(encodeQr('x'.repeat(15))?.moduleCount).toBe(25)
  expect(encodeQr('x')?.path).toMatch(/^M0 0h1v1h-1zM1 0h1v1h-1z/)
})

test('a text that no code can hold is told, not thrown', () => {
  render(<QrCode value={'x'.repeat(2332)} />)
  screen.getByText(/Couldn't generate a code/)
})
