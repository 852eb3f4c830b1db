import { useEffect, useState } from 'react'
import type { LeavePayout } from '../../../../shared/frames/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useInFlight } from '../../communities/index.ts'
import { useTimeApi } from '../sync.ts'

interface PayoutOptions {
  communityId: string
  userId: string
  year: string
  payouts: readonly LeavePayout[]
  onLanded(): void
}

/** A repeated press names the same payout until `renew` is called, so a lost answer never pays twice. */
export function usePayoutRecord({ communityId, userId, year, payouts, onLanded }: PayoutOptions) {
  const addLeavePayout = useTimeApi((api) => api.addLeavePayout)
  const flight = useInFlight('leave-payout-add', userId)
  const [payoutId, setPayoutId] = useState(() => crypto.randomUUID())
  const [pressed, setPressed] = useState(false)

  function renew() {
    setPayoutId(crypto.randomUUID())
    setPressed(false)
    flight.clearError()
  }
  function record(minutes: number) {
    setPressed(true)
    flight.start()
    addLeavePayout(communityId, userId, year, minutes, payoutId)
  }
  const land = useStable(() => {
    flight.settle()
    renew()
    onLanded()
  })
  const landed = flight.busy && payouts.some(({ id }) => id === payoutId)
  useEffect(() => void (landed && land()), [landed, land])

  const { busy, error: refusal } = flight
  return { busy, refusal, unconfirmed: pressed && !busy && !refusal, record, renew }
}
