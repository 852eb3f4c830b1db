const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS

export type MuteScope = 'conversation' | 'community'

export const MUTE_DURATIONS = [
  { label: 'For 15 minutes', ms: 15 * MINUTE_MS },
  { label: 'For 1 hour', ms: HOUR_MS },
  { label: 'For 8 hours', ms: 8 * HOUR_MS },
  { label: 'For 24 hours', ms: 24 * HOUR_MS },
  { label: 'Until I turn it back on', ms: Infinity },
] as const

export const ALSO_MUTE_CHANNELS_LABEL = 'Also mute all channels'
export const UNMUTE_WITH_CHANNELS_LABEL = 'Unmute community and all channels'
export const CHANNEL_PHONE_NOTICE = 'On a phone, channels notify you only when someone @mentions you or replies to you.'

const SCOPE_HINTS = {
  conversation: {
    muted: 'Messages still arrive and still count as unread.',
    audible: 'No banners while muted. Messages still count as unread.',
  },
  community: {
    muted: 'Event reminders are muted. Each channel keeps its own setting.',
    audible: `Mutes this community’s event reminders. To quiet its chat too, turn on “${ALSO_MUTE_CHANNELS_LABEL}”.`,
  },
}

export const muteScopeHint = (scope: MuteScope, muted: boolean): string =>
  SCOPE_HINTS[scope][muted ? 'muted' : 'audible']

export const unmuteActionLabel = (scope: MuteScope): string =>
  scope === 'community' ? 'Unmute community' : 'Unmute conversation'

export function muteToggleLabel(name: string | undefined, muted: boolean): string {
  if (!name) return muted ? 'Conversation muted' : 'Mute conversation'
  return muted ? `Notification settings for ${name}` : `Mute notifications for ${name}`
}

type MuteEndOf = (channelId: string) => number

/** A channel that is muted for longer keeps its own mute. */
export const channelsToMute = (ids: readonly string[], current: MuteEndOf, until: number): string[] =>
  ids.filter((id) => current(id) < until)

export const channelsToUnmute = (ids: readonly string[], current: MuteEndOf, now = Date.now()): string[] =>
  ids.filter((id) => current(id) > now)
