export type SharedAudioSource =
  /** The whole computer's sound, without this program's own. */
  { kind: 'screen' } | { kind: 'window'; sourceId: string; name: string } | { kind: 'app'; pid: number; name: string }

export interface ShareOptions {
  audio: readonly SharedAudioSource[]
  maxWidth: number
  maxHeight: number
  maxFrameRate: number
}

export interface ShareSettings extends ShareOptions {
  sourceId: string
}

export const isScreenId = (sourceId: string) => sourceId.startsWith('screen:')

const sourceName = (source: SharedAudioSource) => (source.kind === 'screen' ? 'system audio' : `${source.name}'s audio`)

export function sharedAudioWarning(failed: readonly SharedAudioSource[]): string | null {
  const names = failed.map(sourceName)
  const last = names.pop()
  if (last === undefined) return null
  if (names.length === 0) return `Couldn't capture ${last} — sharing without it.`
  return `Couldn't capture ${names.join(', ')} and ${last} — sharing without them.`
}
