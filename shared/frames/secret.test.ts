/*
 * Feeds damaged secret-chat frames and envelopes to the real readers and pins what survives:
 * refusals, untouched roster pages, emptied envelope fields.
 */
import { expect, test } from 'vitest'
import { parseFrame } from './index.ts'
import { readEnvelope } from './secret.ts'

const read = (frame: object) => parseFrame(JSON.stringify(frame))

// `toEqual` ignores undefined properties, so the null case holds whether `refused` is missing or
// undefined.
test('an oddly worded refusal never reads as an acceptance', () => {
  expect(read({ type: 'secret-claimed', refused: true })).toMatchObject({ refused: 'unknown' })
  expect(read({ type: 'secret-claimed', refused: null })).toEqual({ type: 'secret-claimed' })
  expect(read({ type: 'secret-result', op: 'roster', ok: 'yes' })).toMatchObject({ ok: false })
})

test('a page of rosters reaches the vault unrepaired', () => {
  const page = { type: 'secret-roster', userId: 'ada', entries: [7, { roster: 'AQ' }], links: 'none', more: true }
  expect(read(page)).toEqual(page)
})

// The cut comes before the filtering: four broken items and one `wrap` fill the five places, so
// the second `wrap` is lost.
test('a broken envelope stays an envelope, and only its first five history wraps count', () => {
  expect(readEnvelope('junk')).toEqual({ header: '', ct: '', sig: '' })
  const wrap = { hkId: 'k', wrap: 'w' }
  const envelope = readEnvelope({ header: 'h', ctLen: 9000, sig: 7, hkWraps: [null, 1, {}, 'x', wrap, wrap] })
  expect(envelope).toEqual({ header: 'h', ct: '', ctLen: 9000, sig: '', hkWraps: [wrap] })
})
