// Who is speaking, and which of the others holds the floor.

const SPEAK_ON = 0.05
const SPEAK_OFF = 0.025
const RELEASE = 0.95 // of the smoothed level, on each frame
const SPEAK_HOLD_MS = 500
const ACTIVE_MARGIN = 1.4
const ACTIVE_DWELL_MS = 600

export interface MonitorResult {
  speaking: ReadonlySet<string>
  /** Never one's own tile. Silence doesn't clear it. */
  active: string | null
}

export const NOBODY_SPEAKING: MonitorResult = { speaking: new Set(), active: null }

interface Voice {
  id: string
  self: boolean
  /** The level, which rises at once and falls slowly. */
  env: number
  on: boolean
  quietSince: number | null
}

function hear(voice: Voice, rms: number, now: number) {
  voice.env = rms > voice.env ? rms : voice.env * RELEASE
  if (voice.env > (voice.on ? SPEAK_OFF : SPEAK_ON)) {
    voice.on = true
    voice.quietSince = null
  } else if (voice.on) {
    voice.quietSince ??= now
    voice.on = now - voice.quietSince < SPEAK_HOLD_MS
  }
}

/** Of equally loud voices, the earlier one. */
function leaderOf(voices: Voice[]): Voice | null {
  let leader: Voice | null = null
  for (const voice of voices) if (!voice.self && voice.env > (leader?.env ?? SPEAK_OFF)) leader = voice
  return leader
}

/** The returned function takes one frame's levels, in the items' order. It returns the same result until that changes. */
export function createSpeakingDetector(items: readonly { id: string; self: boolean }[]) {
  const voices = items.map(({ id, self }): Voice => ({ id, self, env: 0, on: false, quietSince: null }))
  let active: Voice | null = null
  let candidate: { voice: Voice; since: number } | null = null
  let result = NOBODY_SPEAKING

  function elect(now: number) {
    const leader = leaderOf(voices)
    active ??= leader
    if (!leader || !active || leader.env <= active.env * ACTIVE_MARGIN) candidate = null
    else if (candidate?.voice !== leader) candidate = { voice: leader, since: now }
    else if (now - candidate.since >= ACTIVE_DWELL_MS) {
      active = leader
      candidate = null
    }
    return active?.id ?? null
  }

  return (levels: readonly number[], now: number): MonitorResult => {
    for (const [at, voice] of voices.entries()) hear(voice, levels[at] ?? 0, now)
    const activeId = elect(now)
    if (activeId !== result.active || voices.some(({ id, on }) => on !== result.speaking.has(id))) {
      result = { speaking: new Set(voices.filter(({ on }) => on).map(({ id }) => id)), active: activeId }
    }
    return result
  }
}
