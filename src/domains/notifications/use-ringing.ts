import { useEffect } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import { useStable } from '../../ground/state/latest.ts'
import { mayInterrupt, type Situation } from './notifier.ts'
import { startCallingTone, startRingtone } from './tones.ts'

export interface Ringing {
  incomingCall: { roomId: string; from: { userId: string; displayName: string } } | null
  /** The person is calling someone who hasn't answered yet. */
  outboundRinging: boolean
}

/** The ringtone and the native notification of an incoming call, and the ringback of an outgoing one. */
export function useRinging(situation: Ringing & Pick<Situation, 'prefs' | 'dnd' | 'inCall' | 'focused'>): void {
  const { prefs, inCall, focused, incomingCall, outboundRinging } = situation
  const call = !inCall && mayInterrupt(situation) ? incomingCall : null

  useCallToast(prefs.calls.notify && !focused ? call : null)
  useRepeatingTone(startRingtone, prefs.volume, call && prefs.calls.sound && `${call.roomId} ${call.from.userId}`)
  useRepeatingTone(startCallingTone, prefs.volume, outboundRinging && prefs.master && prefs.calls.sound)
}

function useCallToast(call: Ringing['incomingCall']) {
  const roomId = call?.roomId
  const { userId, displayName = '' } = call?.from ?? {}
  useEffect(() => {
    const bridge = window.palvorin?.notifications
    // Also at the start: a reload during a ringing call leaves its notification open.
    if (!bridge || !roomId || !userId) return void bridge?.clearCall()
    bridge.showCall({ title: 'Incoming call', body: `${isolate(displayName)} is calling…`, roomId, fromUserId: userId })
    return () => bridge.clearCall()
  }, [roomId, userId, displayName])
}

/** Sounds while there is an `occasion`, anew for each one, and keeps the volume that it started with. */
function useRepeatingTone(start: (volume: number) => () => void, volume: number, occasion: string | boolean | null) {
  const startNow = useStable(() => start(volume))
  useEffect(() => (occasion ? startNow() : undefined), [occasion, startNow])
}
