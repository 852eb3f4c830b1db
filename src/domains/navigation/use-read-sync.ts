// The thread on screen counts as read for as long as the window has the focus.
import { useEffect } from 'react'
import type { ChannelRef } from '../../../shared/frames/index.ts'
import type { Messages } from '../../ground/chat/history.ts'
import { useStable } from '../../ground/state/latest.ts'
import { useCommunitiesApi } from '../communities/index.ts'
import { useDmsApi } from '../dms/index.ts'
import { useGroupsApi } from '../groups/index.ts'
import { heldChannel, heldDm, heldGroup, isLoaded } from './loaded.ts'

interface Reader {
  focused: boolean
  /** The account's read-receipt setting: a change of it reports the read again. */
  readReceiptsTrigger?: boolean
}

interface Thread {
  /** Null while none is on screen. */
  id: string | null
  loaded: boolean
  messages: Messages | undefined
  markRead(id: string): void
  sendRead(id: string, upToTs: number): void
}

function useReading({ id, loaded, messages, markRead, sendRead }: Thread, { focused, readReceiptsTrigger }: Reader) {
  const reading = focused && loaded ? id : null

  useEffect(() => {
    if (reading) markRead(reading)
  }, [reading, markRead])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the trigger is there only to run this again
  useEffect(() => {
    const newest = messages?.at(-1)
    if (reading && newest) sendRead(reading, newest.ts)
  }, [reading, messages, sendRead, readReceiptsTrigger])
}

export function useDmReadSync({ activeDmId: id, ...reader }: Reader & { activeDmId: string | null }): void {
  const { setActive, ...thread } = useDmsApi((api) => ({
    loaded: id !== null && isLoaded(heldDm(api, id)),
    messages: api.dms[id ?? ''],
    markRead: api.markRead,
    sendRead: api.sendRead,
    setActive: api.setActiveConversation,
  }))
  useEffect(() => setActive(id), [id, setActive])
  useReading({ id, ...thread }, reader)
}

export function useGroupReadSync({ activeGroupId: id, ...reader }: Reader & { activeGroupId: string | null }): void {
  const { setActive, ...thread } = useGroupsApi((api) => ({
    loaded: id !== null && isLoaded(heldGroup(api, id)),
    messages: api.groupMessages[id ?? ''],
    markRead: api.markGroupRead,
    sendRead: api.sendGroupRead,
    setActive: api.setActiveGroup,
  }))
  useEffect(() => setActive(id), [id, setActive])
  useReading({ id, ...thread }, reader)
}

interface ChannelReader extends Reader {
  /** No call is in front. */
  inHome: boolean
  channel: ChannelRef | null
}

export function useChannelReadSync({ inHome, channel, ...reader }: ChannelReader): void {
  const active = inHome ? channel : null
  const id = active?.channelId ?? null
  const { setActive, sendChannelRead, ...thread } = useCommunitiesApi((api) => ({
    loaded: id !== null && isLoaded(heldChannel(api, id)),
    messages: api.channelMessages[id ?? ''],
    markRead: api.markChannelRead,
    sendChannelRead: api.sendChannelRead,
    setActive: api.setActiveChannel,
  }))
  const sendRead = useStable((channelId: string, upToTs: number) => {
    if (active) sendChannelRead(active.communityId, channelId, upToTs)
  })
  useEffect(() => setActive(active), [active, setActive])
  useReading({ id, sendRead, ...thread }, reader)
}
