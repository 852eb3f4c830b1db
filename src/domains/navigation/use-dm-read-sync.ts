import { useEffect } from 'react'
import { pick } from '../../ground/state/source.ts'
import { useDmsApi } from '../dms/index.ts'

interface DmReadSyncOptions {
  /** The friend whose thread is on screen. */
  activeDmId: string | null
  focused: boolean
  /** The account's read-receipt setting: a change of it reports the read again. */
  readReceiptsTrigger?: boolean
}

/** The thread on screen counts as read for as long as the window has the focus. */
export function useDmReadSync({ activeDmId, focused, readReceiptsTrigger }: DmReadSyncOptions): void {
  const { setActiveConversation, markRead, sendRead } = useDmsApi(pick('setActiveConversation', 'markRead', 'sendRead'))
  const reading = focused ? activeDmId : null
  const messages = useDmsApi(({ dms }) => (reading ? dms[reading] : undefined))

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
