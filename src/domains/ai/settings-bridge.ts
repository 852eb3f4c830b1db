// Every write carries all of a token's settings, and the switches show the server's record. So a second switch that is
// flipped before the first is confirmed must build on the first write, or it would undo it.
import { AI_CAP_DEFAULT } from '../../../shared/ai.ts'
import type { AiTokenRecord, AiTokenSettings } from '../../../shared/frames/index.ts'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'
import { keepKeys } from './state.ts'

const AI_SETTINGS_BRIDGE_MS = 3000

/** The latest write for one token. `at` starts the window in which it counts; `lastAt` is when it was made. */
export interface SentSettings {
  settings: AiTokenSettings
  seq: number
  at: number
  lastAt: number
}

export const aiTokenSettingsOf = (token: AiTokenRecord): AiTokenSettings => ({
  caps: token.caps ?? AI_CAP_DEFAULT,
  askFirst: token.askFirst === true,
  recipients: token.recipients ?? null,
  places: token.places ?? [],
})

const counts = (sent: SentSettings | undefined, now: number) =>
  sent !== undefined && now - sent.at < AI_SETTINGS_BRIDGE_MS

export const nextSent = (
  before: SentSettings | undefined,
  settings: AiTokenSettings,
  seq: number,
  now: number,
): SentSettings => ({
  settings,
  seq,
  at: before && counts(before, now) ? before.at : now,
  lastAt: now,
})

export function ackSent(sent: ByKey<SentSettings>, tokenId: string, seq: number): ByKey<SentSettings> {
  const latest = sent[tokenId]
  if (!latest) return sent
  return seq >= latest.seq ? without(sent, tokenId) : withKey(sent, tokenId, { ...latest, at: latest.lastAt })
}

export const settleSent = (sent: ByKey<SentSettings>, tokens: readonly AiTokenRecord[], now: number) =>
  keepKeys(sent, (tokenId) => counts(sent[tokenId], now) && tokens.some(({ id }) => id === tokenId))

export const baseFor = (sent: SentSettings | undefined, token: AiTokenRecord, now: number): AiTokenSettings =>
  sent && counts(sent, now) ? sent.settings : aiTokenSettingsOf(token)
