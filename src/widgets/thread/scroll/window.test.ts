/*
 * Checks rowsInView by the first and last timestamp it returns for a 200px view, with rows 20 to
 * 79 as the window.
 */
import { expect, test } from 'vitest'
import { messageAt, range } from '../../../ground/chat/test-messages.ts'
import { rowsInView } from './window.ts'

test('the rows that are painted first fill the view, wherever the thread opens and however short they are', () => {
  const drawnFirst = (body: string, index: number, blockedIds = new Set<string>()) => {
    const all = range(0, 99).map((ts) => messageAt(ts, { body }))
    const rows = rowsInView({ all, start: 20, end: 80 }, index, 200, blockedIds)
    return [rows.at(0)?.ts, rows.at(-1)?.ts]
  }
  // The budget is 300px at 20px a row: 50 to 59 take 200, then 45 to 49 take the other 100.
  expect(drawnFirst('short', 50)).toEqual([45, 59])
  expect(drawnFirst('one\n\n***\ntwo', 50)).toEqual([47, 54])
  expect(drawnFirst('one\n\ntwo', 50, new Set(['ada']))).toEqual([45, 59])
  // The window has nothing from index 80 on, so all 300px go to the 15 rows before it.
  expect(drawnFirst('short', 80)).toEqual([65, 79])
  expect(drawnFirst('short', 77)).toEqual([65, 79])
  expect(drawnFirst('short', 22)).toEqual([20, 31])
})
