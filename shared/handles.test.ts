import { expect, test } from 'vitest'
import { handleKey } from './handles.ts'

test.each([
  [' Otter # 0042 ', 'otter#0042'],
  ['Ot#ter#0042', 'ot#ter#0042'],
  ['Otter#42', undefined],
  ['Otter#12345', undefined],
  [' #0042', undefined],
  ['0042', undefined],
  ['Otter#００４２', undefined],
])('the handle in %j is %s', (text, key) => expect(handleKey(text)).toBe(key))
