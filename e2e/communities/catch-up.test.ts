// The page's communities slice against the real service, without a window around it.
import { expect, test } from 'vitest'
import type { TestClient } from '../../service/testing/client.ts'
import { communityScene } from '../../service/testing/community-scene.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { createCommunitySync } from '../../src/domains/communities/community-sync.ts'

type Scene = Awaited<ReturnType<typeof communityScene>>

/** One of Ben's devices, with the channel open in a window that lacks the focus. */
function deviceOfBen({ ben, clock, device, communityId, general: channelId }: Scene) {
  let socket: TestClient | undefined
  const options = {
    send(frame: ClientFrame) {
      socket?.send(frame)
      return socket !== undefined
    },
    selfIdRef: { current: ben.id },
    blockedIdsRef: { current: new Set<string>() },
    isFocused: () => false,
    isLive: () => true,
    lastInboundAt: () => null,
    forgetSend() {},
  }
  const { state, actions, handle } = createCommunitySync(() => options, { clock, random: Math.random })
  actions.setActiveChannel({ communityId, channelId })

  async function listen() {
    for (const frame of (await socket?.take()) ?? []) handle(frame)
  }

  return {
    actions,
    listen,
    /** What the socket before it had still to deliver is lost. */
    async connect(beforeGreeting?: () => void) {
      const { greeting, ...opened } = await device(ben)
      socket = opened
      beforeGreeting?.()
      for (const frame of greeting) handle(frame)
      await listen()
    },
    async scrollToTop() {
      for (let pages = 0; pages < 20 && state.get().channelHasMore[channelId]; pages++) {
        actions.loadOlderChannelHistory(communityId, channelId)
        await listen()
      }
    },
    ids: () => state.get().channelMessages[channelId]?.map(({ id }) => id),
    counts: () => [state.get().channelUnread[channelId] ?? 0, state.get().channelMentionUnread[channelId] ?? 0],
  }
}

test('500 messages missed offline leave no hole, none twice, and the same counts on two devices', async () => {
  const scene = await communityScene()
  const { service, ada, ben, communityId, general: channelId } = scene
  const posted: { id: string; ts: number }[] = []
  function post(count: number) {
    for (let i = 0; i < count; i++) {
      const mentions = i % 100 === 0 ? [{ userId: ben.id, name: 'Ben' }] : undefined
      posted.push(service.postInChannel(ada.id, channelId, `@Ben ${posted.length}`, { mentions }))
    }
  }
  const [away, present] = [deviceOfBen(scene), deviceOfBen(scene)]
  post(10)
  for (const device of [away, present]) await device.connect()

  post(500)
  // This one arrives both live and on the newest page.
  await away.connect(() => post(1))
  await present.listen()
  expect([away.counts(), present.counts()]).toEqual([
    [511, 7],
    [511, 7],
  ])

  const ids = posted.map(({ id }) => id)
  expect(away.ids()).toEqual(ids.slice(-50))
  await away.scrollToTop()
  expect([away.ids(), present.ids()]).toEqual([ids, ids])

  away.actions.markChannelRead(channelId)
  away.actions.sendChannelRead(communityId, channelId, posted.at(-1)?.ts ?? 0)
  for (const device of [away, present]) {
    await device.listen()
    expect(device.counts()).toEqual([0, 0])
  }
})
