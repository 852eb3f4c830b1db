/*
 * Runs createToasts against a pretend desktop and a clock that moves only when told, then compares
 * what is left on the screen. Each test builds its own scene, so no toast, count or timer passes
 * from one to the next. Tests play the system by changing fields of the shared state object, such
 * as locked or refuses, between calls. Expected lists read "title | body", oldest first, so they
 * check order as well as text.
 */
import { expect, test, vi } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { testDesktop } from './test-desktop.ts'
import { createToasts } from './toasts.ts'

function scene() {
  const system = testDesktop()
  const clock = manualClock()
  const opened: string[] = []
  const toasts = createToasts(system.desktop, clock, (tag) => opened.push(tag))
  // The tag comes from the sender's name, so two calls with the same name belong to one
  // conversation.
  const write = (from: string, body: string, ts?: number) =>
    toasts.show({ title: from, body, tag: `dm:${from}`, ts, coalesce: true })
  return { ...system, clock, opened, toasts, write }
}

test('a conversation has one toast that counts, and its click opens it and ends the count', () => {
  const { write, showing, click, opened, state } = scene()
  write('Ada', 'one', 1)
  write('Ben', 'hello', 2)
  write('Ada', 'two', 3)
  write('Ada', '', 4)
  // Ada's toast was replaced, not altered, so it now stands after Ben's. The last message had no
  // text, so only the count shows.
  expect(showing()).toEqual(['Ben | hello', 'Ada | 3 new messages'])
  click()
  expect({ opened, raised: state.raised }).toEqual({ opened: ['dm:Ada'], raised: 1 })
  write('Ada', 'again', 5)
  expect(showing()).toEqual(['Ben | hello', 'Ada | again'])
})

test('a read takes down what it covers, and only the unread are counted on', () => {
  const { toasts, write, showing } = scene()
  write('Ada', 'one', 10)
  toasts.show({ title: 'Ada mentioned you', body: 'look', tag: 'dm:Ada', ts: 15, readClears: true })
  toasts.show({ title: 'Missed call', body: 'from Ada', tag: 'dm:Ada' })
  write('Ada', 'two', 20)
  toasts.dismiss('dm:Ben', 99)
  // Covers the message at 10 and the mention at exactly 15, but not the message at 20, which is
  // why the next one makes two. The missed call was shown without readClears, so no read takes it
  // down.
  toasts.dismiss('dm:Ada', 15)
  write('Ada', 'three', 30)
  expect(showing()).toEqual(['Missed call | from Ada', 'Ada | 2 new messages: three'])
  // NaN is no usable time, so this counts as a read without one and covers everything.
  toasts.dismiss('dm:Ada', Number.NaN)
  expect(showing()).toEqual(['Missed call | from Ada'])
})

test('a toast that timed out into the notification centre still goes with a read', () => {
  const { toasts, write, showing, newest } = scene()
  write('Ada', 'one', 1)
  // Only reports the time-out. The toast stays in the pretend screen's set, which here also serves
  // as the notification centre.
  newest().onClose(true)
  toasts.dismiss('dm:Ada', 1)
  expect(showing()).toEqual([])
})

test('others can put fifty toasts on the desktop, and a read reaches them all; what has no tag stays', () => {
  const { toasts, write, showing } = scene()
  toasts.show({ title: 'New sign-in on your account', sticky: true })
  toasts.show({ title: 'Event', tag: 'event:c:e', sticky: true })
  write('Ben', 'hello')
  for (let ts = 0; ts < 49; ts++) toasts.show({ title: 'Ada', tag: 'dm:Ada', ts, readClears: true })
  // 52 were shown, 51 of them with a tag. That is one over the limit, so the oldest tagged one,
  // the event, went although it was sticky. One more pushes out Ben's.
  expect([showing().length, showing()[1]]).toEqual([51, 'Ben | hello'])
  toasts.show({ title: 'Ada', tag: 'dm:Ada', readClears: true })
  toasts.dismiss('dm:Ada', undefined)
  expect(showing()).toEqual(['New sign-in on your account | '])
})

test.each([
  { when: 'one conversation', withBen: false, foreground: false, shown: ['Ada | 3 new messages: newest'] },
  {
    when: 'two conversations',
    withBen: true,
    foreground: false,
    shown: ['While you were away | 4 new messages in 2 conversations'],
  },
  { when: 'the window is in front', withBen: true, foreground: true, shown: [] },
])('held messages after an unlock that nobody reported: $when', ({ withBen, foreground, shown }) => {
  const { toasts, write, showing, state, clock } = scene()
  state.locked = true
  write('Ada', 'first', 1)
  write('Ada', 'newest', 3)
  // Arrives last but is older than "newest", so it adds to the count without becoming the text
  // that is shown.
  write('Ada', 'late', 2)
  if (withBen) write('Ben', 'hello')
  toasts.show({ title: 'Eve is online', dropWhileLocked: true })
  clock.advance(20_000)
  expect(showing()).toEqual([])

  // onUnlocked is deliberately not called: the held messages must come out within the next five
  // seconds of clock time, and no timer may remain after that.
  Object.assign(state, { locked: false, foreground })
  clock.advance(5000)
  expect(showing()).toEqual(shown)
  expect(clock.pendingTimers()).toBe(0)
})

test('what was read elsewhere while the screen was locked is never shown', () => {
  const { toasts, write, showing, state, clock } = scene()
  state.locked = true
  write('Ada', 'one', 1)
  toasts.dismiss('dm:Ada', 1)
  // The read emptied what was held, so nothing is left to wait for.
  expect(clock.pendingTimers()).toBe(0)
  state.locked = false
  toasts.onUnlocked()
  expect(showing()).toEqual([])
})

test('the count starts again after the window was in front, and after the system refused a toast', () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  const { toasts, write, showing, state } = scene()
  write('Ada', 'one', 1)
  // Ends the count but leaves the toast up, so "two" appears beside "one" instead of replacing it.
  toasts.onForeground()
  write('Ada', 'two', 2)
  expect(showing()).toEqual(['Ada | one', 'Ada | two'])
  state.refuses = true
  write('Ada', 'three', 3)
  state.refuses = false
  write('Ada', 'four', 4)
  expect(showing()).toEqual(['Ada | one', 'Ada | four'])
})

test('odd options never cost the toast, and a sticky one is never folded', () => {
  const { toasts, showing, newest, click, opened, state } = scene()
  toasts.show('no record')
  // The tag is one character over the limit of 256 and is dropped, while the toast still shows.
  // Without a tag, the click below reports nothing to open.
  toasts.show({ title: 7, tag: 'x'.repeat(257), noFlash: 1 })
  expect({ showing: showing(), flashes: state.flashes }).toEqual({ showing: ['7 | '], flashes: 0 })
  click()
  expect(opened).toEqual([])

  for (const body of ['a', 'b']) toasts.show({ title: 'Event', body, tag: 'event:c:e', sticky: true, coalesce: true })
  expect(showing()).toEqual(['Event | a', 'Event | b'])
  expect(newest().timeoutType).toBe('never')
})

test('nothing appears or vanishes while a secret-chat window holds the input', () => {
  const { toasts, write, showing, state } = scene()
  write('Ada', 'before', 1)
  state.inputHeld = true
  write('Ada', 'during', 2)
  toasts.dismiss('dm:Ada', 2)
  expect(showing()).toEqual(['Ada | before'])
})

test('a sign-out leaves nothing of that person on screen, in the notification centre or held', async () => {
  const { toasts, write, showing, newest, state } = scene()
  toasts.show({ title: 'Friend request', tag: 'friends' })
  newest().onClose(true)
  toasts.show({ title: 'New sign-in on your account', sticky: true })
  state.locked = true
  write('Ada', 'private', 1)
  // Clears at once, before the promise settles. Until then Ada's tagged message is dropped, while
  // the notice without a tag gets through.
  const signOut = toasts.clearFor(Promise.resolve())
  state.locked = false
  write('Ada', 'in the last moment', 2)
  toasts.show({ title: 'Palvorin', body: 'This device was signed out.' })
  // Waits for the promise that clearFor returned, which settles after the block on tagged toasts
  // is lifted; Eve's message depends on that.
  await signOut
  write('Eve', 'for the next person', 3)
  expect(showing()).toEqual(['Palvorin | This device was signed out.', 'Eve | for the next person'])
})
