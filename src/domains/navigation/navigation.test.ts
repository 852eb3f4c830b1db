import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import { playDomains } from '../../app/test-domains.tsx'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { ADA, testDms } from '../dms/test-dms.ts'
import { useCallForeground } from './use-call-foreground.ts'
import { useConversationSelection, useRecordsAt } from './use-conversation-selection.ts'
import { useDmReadSync } from './use-dm-read-sync.ts'
import { useNotificationNav } from './use-notification-nav.ts'
import { useOpenConversations } from './use-open-conversations.ts'

beforeEach(() => localStorage.clear())

const AT_HOME = { friends: [ADA], inCall: false, focused: true }

/** The hooks as the root joins them, over the real direct-message slice. */
function navigation() {
  const dms = testDms()
  const {
    domains: gateway,
    wrapper,
    play,
  } = playDomains({ friends: { friends: [ADA] } }, { sources: { dms: dms.api } })
  const { result, rerender } = renderHook(
    ({ inCall, focused }) => {
      const selection = useConversationSelection({ gateway, openConvos: useOpenConversations() })
      const call = useCallForeground(inCall ? 'call' : 'home', selection.nav)
      useDmReadSync({ activeDmId: call.viewingChat ? selection.selectedFriend : null, focused })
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
  return { dms, result, change, reads, receive: (ts: number) => act(() => dms.receive(messageAt(ts))) }
}

test('opening a conversation reads it, and remembers how much was unread', () => {
  const { dms, result, reads, receive } = navigation()
  for (const ts of [1, 2, 3]) receive(ts)
  act(() => result.current.activate('dm:ada'))
  expect(result.current).toMatchObject({ dmFriend: ADA, openUnread: 3 })
  expect(dms.get().unread.ada).toBe(0)
  expect(reads()).toMatchObject([{ upToTs: 3 }])
})

test.each([{ focused: false }, { inCall: true }])('a message that arrives with %o is read only afterwards', (away) => {
  const { dms, result, change, reads, receive } = navigation()
  act(() => result.current.navFriend('ada'))
  change(away)
  receive(1)
  expect([dms.get().unread.ada, reads()]).toEqual([1, []])
  change({})
  expect([dms.get().unread.ada, reads()]).toMatchObject([0, [{ upToTs: 1 }]])
})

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
