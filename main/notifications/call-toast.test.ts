/*
 * Runs the incoming-call toast against a fake desktop and a clock moved by hand. Each test builds
 * its own `scene`, drives the toast through `show`, `clear` and input holds, and then looks at
 * what the desktop is showing. Time passes only through `clock.advance`, so the delay after a hold
 * can be tested to the millisecond.
 */
import { expect, test } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { createCallToast } from './call-toast.ts'
import { linkIn } from './link-forms.ts'
import { testDesktop } from './test-desktop.ts'

/**
 * Has no title, so the toast falls back to the "Incoming call" seen in `RINGING`.
 */
const CALL = { body: 'Ada is calling…', roomId: 'room', fromUserId: 'ada' }
const RINGING = ['Incoming call | Ada is calling…']

function scene(withButtons = false) {
  const system = testDesktop()
  const clock = manualClock()
  const callToast = createCallToast(system.desktop, clock, withButtons)
  function holdInput(held: boolean) {
    // The state changes before the event, because the toast asks the desktop again when its delay
    // is over.
    system.state.inputHeld = held
    callToast.onInputHoldChange(held)
  }
  return { ...system, clock, callToast, holdInput }
}

test('no name and no id can break the markup, and its links lead back to the call', () => {
  const { callToast, newest } = scene(true)
  const ids = { roomId: 'a&b="c"', fromUserId: '<é d>' }
  // The null, the escape character and the lone half of a pair are dropped, while the complete
  // pair of the emoji stays.
  callToast.show({ ...ids, body: '<b>"A&\u0000B\u001b\ud83d"</b> 😀' })
  const markup = newest().toastXml ?? ''
  expect(markup).toContain('<text>Incoming call</text><text>&lt;b&gt;&quot;A&amp;B&quot;&lt;/b&gt; 😀</text>')

  const links = markup.match(/palvorin:[^"]*/g)?.map((link) => linkIn([link.replaceAll('&amp;', '&')]))
  const actions = ['open', 'decline', 'accept', 'accept-video']
  expect(links).toMatchObject(actions.map((action) => ({ kind: 'call', call: { action, ...ids } })))
  expect(links?.every((link) => link?.kind === 'call' && callToast.isOwnLink(link.token))).toBe(true)
})

test('a new call replaces the last, whose late close leaves it alone', () => {
  const { callToast, newest, showing } = scene()
  callToast.show({ ...CALL, body: 'Ben is calling…' })
  const first = newest()
  callToast.show(CALL)
  // If the old toast's close cleared the new call, the `clear` below would have nothing to close.
  first.onClose(false)
  expect(showing()).toEqual(RINGING)
  callToast.clear()
  expect(showing()).toEqual([])
})

test('a call waits out every input hold', () => {
  const { callToast, holdInput, showing, clock } = scene()
  callToast.show(CALL)
  holdInput(true)
  holdInput(false)
  // One millisecond short of the delay. The first timer then fires during the second hold, and
  // must leave the call parked.
  clock.advance(249)
  holdInput(true)
  clock.advance(1000)
  expect(showing()).toEqual([])
  holdInput(false)
  clock.advance(250)
  expect(showing()).toEqual(RINGING)
})

test.each(['it ended', 'the window is in front'])('a parked call stays away when %s', (reason) => {
  const { callToast, holdInput, showing, clock, state } = scene()
  holdInput(true)
  callToast.show(CALL)
  holdInput(false)
  if (reason === 'it ended') callToast.clear()
  else state.foreground = true
  clock.advance(250)
  expect(showing()).toEqual([])
})
