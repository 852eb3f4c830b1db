// Sends one request for leave, and watches the member's own list for it.
import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import type { LeaveAsk, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import { useCommunitiesApi } from '../../communities/index.ts'
import { sameHours } from './ask-draft.ts'

interface Sent {
  at: 'waiting' | 'unanswered'
  ask: LeaveAsk
  nonce: string
  /** The member's requests before it was first sent. */
  before: ReadonlySet<string>
}

const sameLeave = (a: LeaveAsk, b: Pick<LeaveRequestRecord, 'typeId' | 'fromDay' | 'toDay' | 'span'>) =>
  a.typeId === b.typeId && a.fromDay === b.fromDay && a.toDay === b.toDay && sameHours(a.span, b.span)

const sameAsk = (a: LeaveAsk, b: LeaveAsk) => sameLeave(a, b) && a.note === b.note && a.pot === b.pot

/** `ask` is the draft as it would be sent now. Sent again unchanged, it keeps its nonce and is stored once. */
export function useLeaveSend(ask: LeaveAsk, mine: readonly LeaveRequestRecord[] = [], onLanded?: () => void) {
  const claim = useCommunitiesApi((api) => api.claimCommunityError)
  const toast = useToast()
  const [last, setLast] = useState<Sent | null>(null)
  // An unanswered request may still arrive, and counts for as long as the draft is the same.
  const sent = last && (last.at === 'waiting' || sameAsk(last.ask, ask)) ? last : null

  const landed = sent !== null && mine.some((request) => !sent.before.has(request.id) && sameLeave(sent.ask, request))
  const land = useStable(() => {
    setLast(null)
    onLanded?.()
  })
  useEffect(() => void (landed && land()), [landed, land])

  useEffect(() => {
    if (last?.at !== 'waiting') return
    return systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => setLast({ ...last, at: 'unanswered' }))
  }, [last])

  const nonce = last?.nonce
  useEffect(() => {
    if (!nonce) return
    const refuse = (error: string) => {
      setLast(null)
      toast(error, 'error')
    }
    // A server that knows no nonces refuses without a reference.
    const releases = [nonce, null].map((ref) => claim('leave-request', ref, refuse))
    return () => {
      for (const release of releases) release()
    }
  }, [nonce, claim, toast])

  return {
    sending: sent?.at === 'waiting',
    unanswered: sent?.at === 'unanswered',
    send(onSend: (ask: LeaveAsk) => void) {
      const first = sent ?? { ask, nonce: crypto.randomUUID(), before: new Set(mine.map(({ id }) => id)) }
      setLast({ ...first, at: 'waiting' })
      onSend({ ...ask, nonce: first.nonce })
    },
  }
}
