import { useEffect } from 'react'
import type { DmsApi } from '../dms/index.ts'

interface DmReadSyncOptions {
  /** The friend whose thread is on screen. */
  activeDmId: string | null
  focused: boolean
  gateway: Pick<DmsApi, 'dms' | 'setActiveConversation' | 'markRead' | 'sendRead'>
  /** The account's read-receipt setting: a change of it reports the read again. */
  readReceiptsTrigger?: boolean
}

/** The thread on screen counts as read for as long as the window has the focus. */
export function useDmReadSync({ activeDmId, focused, gateway, readReceiptsTrigger }: DmReadSyncOptions): void {
  const { dms, setActiveConversation, markRead, sendRead } = gateway
  const reading = focused ? activeDmId : null
  const messages = reading ? dms[reading] : undefined

  useEffect(() => setActiveConversation(activeDmId), [activeDmId, setActiveConversation])

  useEffect(() => {
    if (reading) markRead(reading)
  }, [reading, markRead])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the trigger is there only to run this again
  useEffect(() => {
    const newest = messages?.at(-1)
    if (reading && newest) sendRead(reading, newest.ts)
  }, [reading, messages, sendRead, readReceiptsTrigger])
}
