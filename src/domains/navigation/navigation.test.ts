import { act, renderHook } from '@testing-library/react'
import { useLayoutEffect } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { communityOf } from '../../../shared/communities/test-records.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { SK } from '../../ground/prefs/index.ts'
import { backState, goBack } from '../../ground/ui/overlay/index.ts'
import { peekCalendarFocus, takeCalendarMyTime } from '../calendar/index.ts'
import { ADA, testDms } from '../dms/test-dms.ts'
import {
  recordThreadPosition,
  registerThreadPosition,
  rememberThreadScroll,
  takeThreadScroll,
} from './thread-places.ts'
import { useCallForeground } from './use-call-foreground.ts'
import { useConversationSelection, useRecordsAt } from './use-conversation-selection.ts'
import { resetPlaceMemory } from './use-nav-history.ts'
import { useNotificationNav } from './use-notification-nav.ts'
import { useOpenConversations } from './use-open-conversations.ts'
import { useChannelReadSync, useDmReadSync, useGroupReadSync } from './use-read-sync.ts'

beforeEach(() => {
  localStorage.clear()
  resetPlaceMemory()
})

const AT_HOME = { friends: [ADA], inCall: false, focused: true, atHome: true }

/** The hooks as the root joins them, over the real direct-message slice. */
function navigation() {
  const dms = testDms()
  const {
    domains: gateway,
    wrapper,
    play,
    hear,
    takeSent,
  } = playDomains({ friends: { friends: [ADA] } }, { sources: { dms: dms.api } })
  const callShownAtDraws: boolean[] = []
  const { result, rerender } = renderHook(
    ({ inCall, focused, atHome }) => {
      const selection = useConversationSelection({ gateway, openConvos: useOpenConversations() })
      const call = useCallForeground(inCall ? 'call' : 'home', selection.nav, atHome)
      useLayoutEffect(() => void callShownAtDraws.push(call.showingCall))
      useDmReadSync({ activeDmId: call.viewingChat ? selection.selectedFriend : null, focused })
      useGroupReadSync({ activeGroupId: selection.selectedGroupId, focused })
      useChannelReadSync({ inHome: call.viewingChat, channel: selection.channelSelection, focused })
      return { ...selection, ...useRecordsAt(selection.nav), ...call, activate: useNotificationNav(call) }
    },
    { initialProps: AT_HOME, wrapper },
  )
  function change(changes: Partial<typeof AT_HOME>) {
    dms.options.isFocused.mockReturnValue(changes.focused ?? true)
    play({ friends: { friends: changes.friends ?? AT_HOME.friends } })
    rerender({ ...AT_HOME, ...changes })
  }
  const reads = () => dms.takeSent().filter(({ type }) => type === 'dm-read')
  return {
    dms,
    gateway,
    hear,
    takeSent,
    result,
    callShownAtDraws,
    change,
    reads,
    receive: (ts: number) => act(() => dms.receive(messageAt(ts))),
  }
}

test('opening a conversation reads it, and remembers how much was unread', () => {
  const { dms, result, reads, receive } = navigation()
  for (const ts of [1, 2, 3]) receive(ts)
  act(() => result.current.activate('dm:ada'))
  expect(result.current).toMatchObject({ dmFriend: ADA, openUnread: 3 })
  expect(dms.get().unread.ada).toBe(0)
  expect(reads()).toMatchObject([{ upToTs: 3 }])
})

test('what was unread when a conversation opened is not unread again after a call', () => {
  const { result, change, receive } = navigation()
  receive(1)
  act(() => result.current.activate('dm:ada'))
  change({ inCall: true })
  change({})
  expect(result.current).toMatchObject({ selectedFriend: 'ada', openUnread: 0 })
})

test.each([{ focused: false }, { inCall: true }, { atHome: false }])(
  'a message that arrives with %o is read only afterwards',
  (away) => {
    const { dms, result, change, reads, receive } = navigation()
    act(() => result.current.navFriend('ada'))
    change(away)
    receive(1)
    expect([dms.get().unread.ada, reads()]).toEqual([1, []])
    change({})
    expect([dms.get().unread.ada, reads()]).toMatchObject([0, [{ upToTs: 1 }]])
  },
)

test('a selection ends with its friend and does not come back with them', () => {
  const { result, change } = navigation()
  act(() => result.current.navFriend('ada'))
  act(() => result.current.closeConvo('bea'))
  expect(result.current.selectedFriend).toBe('ada')
  change({ friends: [] })
  change({})
  expect(result.current.nav.place).toEqual({ kind: 'friends' })
})

test('going elsewhere minimises a call; the next one opens in front unless it asks otherwise', () => {
  const { result, change } = navigation()
  const { navFriend } = result.current
  const nextCallShows = () => {
    change({})
    change({ inCall: true })
    return result.current.showingCall
  }
  result.current.startCallMinimizedRef.current = true
  expect([nextCallShows(), nextCallShows()]).toEqual([false, true])
  act(() => navFriend('ada'))
  expect(result.current).toMatchObject({ viewingChat: true, selectedFriend: 'ada', navFriend })
  expect(nextCallShows()).toBe(true)
})

test('behind a screen that stands in for the home screen, Back rests and keeps its history', () => {
  const { result, change } = navigation()
  act(() => result.current.navFriend('ada'))
  change({ atHome: false })
  expect(backState()).toMatchObject({ enabled: false })
  act(() => goBack())
  change({})
  expect([result.current.selectedFriend, backState().label]).toEqual(['ada', 'Back to Friends'])
})

test('a conversation keeps its badge until something of it is there to read', () => {
  const { dms, result } = navigation()
  act(() =>
    dms.handle({ type: 'conversation-list', conversations: [{ kind: 'dm', id: 'ada', unread: 2, lastActivityTs: 2 }] }),
  )
  act(() => result.current.navFriend('ada'))
  expect(dms.get().unread.ada).toBe(2)
  act(() => dms.page([1, 2], { hasMore: false }))
  expect(dms.get().unread.ada).toBe(0)
})

test('after an outage a conversation is read only once the missed messages have come', () => {
  const { dms, result, reads, receive } = navigation()
  receive(1)
  act(() => dms.connect())
  act(() => result.current.navFriend('ada'))
  expect([dms.get().unread.ada, reads()]).toEqual([1, []])
  act(() => dms.page([1, 2]))
  expect([dms.get().unread.ada, reads()]).toMatchObject([0, [{ upToTs: 2 }]])
})

test('a search hit among old messages that are open isn’t swept away by the newest page', () => {
  const { dms, result } = navigation()
  act(() => result.current.navFriend('ada'))
  dms.jumpToMessage('ada', 'm10')
  act(() => dms.page([9, 10, 11], { aroundId: 'm10', hasMoreNewer: true }))
  dms.takeSent()
  dms.landOnMessage('ada', 'm9')
  act(() => result.current.activate('dm:ada'))
  expect(dms.takeSent()).toEqual([])
})

test('a group is reported read once the window has the focus again, and closing it leaves it', () => {
  const { result, change, hear, takeSent } = navigation()
  hear({ type: 'group-list', groups: [{ id: 'g', name: 'Crew', ownerId: 'me', members: [] }] })
  act(() => result.current.navGroup('g'))
  expect(takeSent()).toMatchObject([{ type: 'group-history-req', groupId: 'g' }])
  change({ focused: false })
  hear({ type: 'group-message', message: messageAt(4, { groupId: 'g' }) })
  expect(takeSent()).toEqual([])
  change({})
  expect(takeSent()).toEqual([{ type: 'group-read', groupId: 'g', upToTs: 4 }])
  act(() => result.current.closeConvo('g'))
  expect(result.current.nav.place.kind).toBe('friends')
})

const VOICE = { id: 'talk', kind: 'voice', position: 0 } as const
const yard = (...textChannels: string[]) =>
  communityOf('yard', { channels: [VOICE, ...textChannels.map((id) => ({ id }))] })

test('a community opens once it is listed, at its last channel, and reports that read', () => {
  localStorage.setItem(SK.communities, JSON.stringify({ lastChannel: { yard: 'news', left: 'old' } }))
  const { result, hear, takeSent } = navigation()
  act(() => result.current.navCommunity('yard'))
  hear({ type: 'community-list', communities: [yard('general', 'news')] })
  expect(result.current.selectedChannelId).toBe('news')
  expect(takeSent().map(({ type }) => type)).toEqual(['channel-history-req', 'community-roster-req'])
  expect(localStorage.getItem(SK.communities)).toBe('{"lastChannel":{"yard":"news"}}')

  hear({ type: 'channel-message', message: messageAt(4, { communityId: 'yard', channelId: 'news' }) })
  expect(takeSent()).toEqual([{ type: 'channel-read', communityId: 'yard', channelId: 'news', upToTs: 4 }])
})

test('a deleted channel gives way to the first text channel, then to its community, then to the friends page', () => {
  const { result, hear } = navigation()
  hear({ type: 'community-list', communities: [yard('general', 'news')] })
  act(() => result.current.navChannel('yard', 'news'))
  hear({ type: 'community-upsert', community: yard('general') })
  expect(result.current.selectedChannelId).toBe('general')
  hear({ type: 'community-upsert', community: yard() })
  expect(result.current.nav.place).toEqual({ kind: 'community', communityId: 'yard' })
  hear({ type: 'community-removed', communityId: 'yard' })
  expect([result.current.nav.place.kind, backState().label]).toEqual(['friends', undefined])
})

test('a time notice opens the calendar on its request; requests of unknown communities go when the list arrives', () => {
  const { result, hear } = navigation()
  act(() => result.current.activate('mytime:left:2026-01-01'))
  expect(takeCalendarMyTime('left')).toBe(true)
  act(() => result.current.activate('time:left:r0'))
  expect(peekCalendarFocus('left')).toBe('r0')
  hear({ type: 'community-list', communities: [yard()] })
  act(() => result.current.activate('time:yard:r1'))
  expect([result.current.calendarOpen, peekCalendarFocus('yard'), peekCalendarFocus('left')]).toEqual([
    true,
    'r1',
    undefined,
  ])
})

/** Goes back for as long as it can, and returns the button's labels on the way. */
function labelsBack(): string[] {
  const { label } = backState()
  if (!label) return []
  act(() => goBack())
  return [label, ...labelsBack()]
}

test('Back retraces the places that still exist, and the call while it runs', () => {
  const { result, change, hear } = navigation()
  hear({ type: 'community-list', communities: [yard('general', 'news'), communityOf('left')] })
  for (const tag of ['dm:ada', 'dm:ada', 'channel:yard:news', 'channel:yard:general']) {
    act(() => result.current.activate(tag))
  }
  act(() => result.current.navCalendar('left'))
  change({ inCall: true })
  act(() => result.current.navMyCalendar())
  hear({ type: 'community-list', communities: [yard('general')] })
  expect(labelsBack()).toEqual(['the call', '#general', 'Ada', 'Friends'].map((place) => `Back to ${place}`))
})

test('a call that starts minimised never covers the home screen, and is no place; nor is one that has ended', () => {
  const { result, change, callShownAtDraws } = navigation()
  result.current.startCallMinimizedRef.current = true
  change({ inCall: true })
  expect(callShownAtDraws).not.toContain(true)
  expect(backState().enabled).toBe(false)
  act(() => result.current.foregroundCall())
  act(() => result.current.navFriend('ada'))
  change({})
  change({ inCall: true })
  expect(labelsBack()).toEqual(['Back to Ada', 'Back to Friends'])
})

test('Back undoes a jump within the thread, while that thread can restore it', () => {
  const { result } = navigation()
  const restore = vi.fn()
  act(() => result.current.navFriend('ada'))
  recordThreadPosition('dm:ada', 'm7', -12)
  recordThreadPosition('group:in-the-call', 'm9')
  expect(backState().label).toBe('Back to Friends')
  const unregister = registerThreadPosition('dm:ada', restore)
  expect(labelsBack()).toEqual(['Back to where you were with Ada', 'Back to Friends'])
  expect(restore.mock.calls).toEqual([['m7', -12]])
  unregister()
})

test('Back hands a thread the position it was left at; any other way there opens it afresh', () => {
  const { result } = navigation()
  const reading = { key: 'dm:ada', anchorId: 'm7', offset: -12 }
  function leaveAndGoBack() {
    act(() => result.current.navFriend('ada'))
    rememberThreadScroll('home', reading)
    act(() => result.current.navSecret('ada'))
    rememberThreadScroll('home', null)
    act(() => void goBack())
  }
  leaveAndGoBack()
  expect(takeThreadScroll('call', 'dm:ada')).toBeNull()
  expect([takeThreadScroll('home', 'dm:ada'), takeThreadScroll('home', 'dm:ada')]).toEqual([reading, null])

  leaveAndGoBack()
  act(() => result.current.navFriends())
  act(() => result.current.navFriend('ada'))
  expect(takeThreadScroll('home', 'dm:ada')).toBeNull()
})

test('Back remembers 50 places', () => {
  const { result } = navigation()
  for (let move = 0; move < 60; move++) act(() => result.current.activate(move % 2 ? 'sdm:ada' : 'dm:ada'))
  expect(labelsBack()).toHaveLength(50)
})
