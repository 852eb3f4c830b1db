/*
 * Checks which links are understood, and what opening one does to the page, the window and the
 * call toast. The table tests `linkIn` alone; the other tests send links through
 * `createDeepLinks`, with a fake desktop and a real call toast. Links of the toast are read from
 * its markup, since only those carry its token. What reaches the page is collected in `pushed`,
 * and nothing does before `onRendererLoaded`.
 */
import { expect, test } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { createCallToast } from './call-toast.ts'
import { createDeepLinks } from './deep-links.ts'
import { type DeepLink, linkIn } from './link-forms.ts'
import { testDesktop } from './test-desktop.ts'

const BOT = '0a1b2c3d-0000-4000-8000-00000000abcd'
const invite = (code: string) => ({ kind: 'invite', code })
/**
 * `toEqual` treats an undefined field like a missing one, so `bot()` stands for a link without
 * usable permissions.
 */
const bot = (perms?: number) => ({ kind: 'bot', bot: { botId: BOT, perms } })

// Codes come out trimmed, in capitals and cut to 16 characters. Permissions reach up to
// 4294967295; one more, a negative, a fraction or no number loses the permissions but not the
// link. Null means that the link is refused.
test.each<[string, object | null]>([
  ['invite/%20ab12%20', invite('AB12')],
  [`invite/${'a'.repeat(20)}`, invite('A'.repeat(16))],
  ['invite/ab-12', null],
  ['invite/%E0%A4%A', null],
  ['invite/', null],
  ['INVITE/AB12', null],
  [`bot/${BOT.toUpperCase()}?perms=8`, bot(8)],
  [`bot/${BOT}?x=1&PERMS=1e3#top`, bot(1000)],
  [`bot/${BOT}?perms=4294967295`, bot(4294967295)],
  ...['-1', '1.5', '4294967296', 'abc', ''].map((perms): [string, object] => [`bot/${BOT}?perms=${perms}`, bot()]),
  ['bot/not-an-id', null],
  ['call/accept?room=r', null],
  ['call/toString?room=r&from=u', null],
  ['friend/ada', null],
  ['[', null],
])('palvorin://%s', (rest, link) => {
  // The second link must never be taken, not even when the first is refused.
  expect(linkIn(['Palvorin.exe', '--hidden', `palvorin://${rest}`, 'palvorin://invite/SECOND'])).toEqual(link)
})

function scene() {
  const system = testDesktop()
  const callToast = createCallToast(system.desktop, manualClock(), true)
  const pushed: DeepLink[] = []
  const links = createDeepLinks({ ...system.desktop, callToast, push: (link) => pushed.push(link) })
  const open = (rest: string) => links.onSecondInstance([`palvorin://${rest}`])
  /** What a button of the call's toast opens. */
  function linkTo(action: string) {
    // The match stops at the quote that ends the attribute. The escaped `&` is then turned back,
    // as a reader of the markup would do.
    const [link = ''] = new RegExp(`call/${action}\\?[^"]+`).exec(system.newest().toastXml ?? '') ?? []
    return link.replaceAll('&amp;', '&')
  }
  return { ...system, callToast, pushed, links, open, linkTo }
}

test('the newest link of each kind waits for the page, and reaches it once', () => {
  const { links, open, linkTo, pushed, callToast } = scene()
  links.handleProtocolArgs([`palvorin://bot/${BOT}`])
  for (const rest of ['invite/OLD', 'invite/NEW']) open(rest)
  callToast.show({ roomId: 'r', fromUserId: 'u' })
  open(linkTo('accept'))
  expect(pushed).toEqual([])
  links.onRendererLoaded()
  // The order is call, invite, bot, although they were opened the other way round. `splice(0)`
  // also empties the list, so the check at the end sees only what came later.
  expect(pushed.splice(0)).toMatchObject([{ kind: 'call' }, invite('NEW'), { kind: 'bot' }])

  links.onRendererGone()
  open('invite/LATER')
  expect(pushed).toEqual([])
  links.onRendererLoaded()
  expect(pushed).toEqual([invite('LATER')])
})

// Declining reaches the page without raising the window; "open" raises it, but has nothing to tell
// the page.
test.each([
  { button: 'decline', raised: 0, pushes: 1 },
  { button: 'accept-video', raised: 1, pushes: 1 },
  { button: 'open', raised: 1, pushes: 0 },
])("the call toast's link to $button takes it down", ({ button, raised, pushes }) => {
  const { links, open, linkTo, callToast, pushed, state, showing } = scene()
  links.onRendererLoaded()
  callToast.show({ roomId: 'r', fromUserId: 'u' })
  open(linkTo(button))
  expect([showing(), state.raised, pushed.length]).toEqual([[], raised, pushes])
})

test('declining a call that another has replaced raises the window', () => {
  const { open, linkTo, callToast, state } = scene()
  callToast.show({ roomId: 'r', fromUserId: 'u' })
  // The token stays valid, as both toasts share it, but the room is no longer that of the last
  // call shown. So this isn't taken for the toast's own decline.
  const link = linkTo('decline')
  callToast.show({ roomId: 'other', fromUserId: 'u' })
  open(link)
  expect(state.raised).toBe(1)
})

test("a web page that knows the call can't answer or decline it, but only raise the window", () => {
  const { links, open, callToast, pushed, state, showing } = scene()
  links.onRendererLoaded()
  callToast.show({ roomId: 'r', fromUserId: 'u' })
  // The ids are right, but the token is wrong here and missing below. Each of the three links
  // raises the window, and the toast stays.
  for (const action of ['accept', 'decline']) open(`call/${action}?room=r&from=u&token=guessed`)
  open('call/accept-video?room=r&from=u')
  expect([showing().length, state.raised, pushed]).toEqual([1, 3, []])
})

test('a second copy raises the window even with a refused link; a start with one does not', () => {
  const { links, open, state } = scene()
  // This is the path of a first start, while `open` plays a second copy being started.
  links.handleProtocolArgs(['palvorin://friend/ada'])
  expect(state.raised).toBe(0)
  open('friend/ada')
  expect(state.raised).toBe(1)
})
