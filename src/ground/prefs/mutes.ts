import { without } from '../state/records.ts'
import { SK } from './keys.ts'
import { finite, mapOf } from './readers.ts'
import { readStored, writeStored } from './storage.ts'

/** The end of a mute that lasts until it is turned off. */
export const MUTE_FOREVER = 8.64e15
export const MUTE_CHANGED_EVENT = 'palvorin:mute-changed'

type MuteSync = (convoId: string, mutedUntil: number) => void
type Mutes = Readonly<Record<string, number>>

let tellServer: MuteSync | null = null

const loadMutes = (): Mutes => readStored(SK.convMutes, mapOf(finite))

function saveMutes(mutes: Mutes): void {
  writeStored(SK.convMutes, mutes)
  window.dispatchEvent(new Event(MUTE_CHANGED_EVENT))
}

/** 0 when the conversation isn't muted. */
export const getMuteUntil = (convoId: string): number => loadMutes()[convoId] ?? 0

export const isConversationMuted = (convoId: string, now = Date.now()): boolean => getMuteUntil(convoId) > now

export function setMuteFromServer(convoId: string, mutedUntil: number): void {
  const mutes = loadMutes()
  saveMutes(mutedUntil > 0 ? { ...mutes, [convoId]: mutedUntil } : without(mutes, convoId))
}

export function setMuteUntil(convoId: string, mutedUntil: number): void {
  setMuteFromServer(convoId, mutedUntil)
  tellServer?.(convoId, mutedUntil)
}

export const clearMute = (convoId: string): void => setMuteUntil(convoId, 0)

export function applyServerMutes(mutes: readonly { convoId: string; mutedUntil: number }[] | undefined): void {
  if (mutes) saveMutes(Object.fromEntries(mutes.map((mute) => [mute.convoId, mute.mutedUntil])))
}

export function registerMuteSync(sync: MuteSync | null): void {
  tellServer = sync
}
