import { expect, test } from 'vitest'
import { createNewReaderRule } from './new-readers.ts'

/** Keys are a tenth of a second apart, and a bar pauses for that many seconds. Zed comes at the plus sign, and goes at the minus. */
function play(script: string) {
  let now = 0
  let line = ''
  const rule = createNewReaderRule(
    () => now,
    () => {},
  )
  const sent: string[] = []
  for (const key of script.match(/\|\d+|[^|]/g) ?? []) {
    now += key.startsWith('|') ? Number(key.slice(1)) * 1000 : 100
    if (key.startsWith('|')) continue
    if (key === '+') rule.came('Zed', line)
    else if (key === '-') rule.went('Zed')
    else if (key !== '⏎') line += key
    else if (!rule.holds(line)) {
      sent.push(line)
      line = ''
    }
    if (!'+-'.includes(key) && line !== '') rule.wrote()
  }
  return sent
}

test.each([
  ['begun before they came', 'about +Zed⏎', []],
  ['also when Enter is pressed again by reflex', 'about +Zed⏎⏎⏎', []],
  ['until it is sent a second time', 'about +Zed⏎|2⏎', ['about Zed']],
  ['begun with the eyes on the keys', 'hi⏎+about Zed⏎', ['hi']],
  ['the next line, too', 'about +Zed⏎ for ever⏎', []],
  ['also after a pause', 'about +|9Zed⏎', []],
  ['and before the last key', 'about +Zed|9⏎', []],
  ['unless they have gone again', 'about +Zed-⏎', ['about Zed']],
  ['but not one that was begun after they came', '|2+|2hello Zed⏎', ['hello Zed']],
])('a line that was begun before somebody came is held: %s', (_case, script, sent) => {
  expect(play(script)).toEqual(sent)
})
