import { METER_FFT_SIZE } from '../../../../shared/limits.ts'
import type { CallParticipant } from '../../../domains/calls/index.ts'

interface AudioRow {
  key: string
  label: string
  track: MediaStreamTrack | null
}

export function audioRows(members: readonly CallParticipant[], selfSharedTrack: MediaStreamTrack | null): AudioRow[] {
  const own = selfSharedTrack ? [{ key: 'shared', label: 'YOU → shared audio (capture)', track: selfSharedTrack }] : []
  const rowsOf = ({ id, name, stream }: CallParticipant): AudioRow[] => {
    const tracks = stream?.getAudioTracks() ?? []
    if (tracks.length === 0) return [{ key: id, label: `${name}: no audio tracks`, track: null }]
    return tracks.map((track, at) => ({ key: `${id}:${track.id}`, label: `${name}: audio #${at + 1}`, track }))
  }
  return [...own, ...members.flatMap(rowsOf)]
}

interface Meter {
  source: AudioNode
  analyser: AnalyserNode
}

/** An audio graph that only listens, with one analyser for each track. */
export function createLevelMeters() {
  const context = new AudioContext()
  const warn = (error: unknown) => console.warn('[audio] the level meter failed', error)
  if (context.state === 'suspended') context.resume().catch(warn)
  const meters = new Map<MediaStreamTrack, Meter | null>()
  const samples = new Float32Array(METER_FFT_SIZE)

  function attach(track: MediaStreamTrack): Meter | null {
    try {
      const source = context.createMediaStreamSource(new MediaStream([track]))
      const analyser = new AnalyserNode(context, { fftSize: METER_FFT_SIZE })
      source.connect(analyser)
      return { source, analyser }
    } catch (error) {
      warn(error)
      return null
    }
  }

  function levelOf(track: MediaStreamTrack): number {
    if (!meters.has(track)) meters.set(track, attach(track))
    const meter = meters.get(track)
    if (!meter) return 0
    meter.analyser.getFloatTimeDomainData(samples)
    return Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length)
  }

  /** Also forgets the tracks that are no longer listed. */
  function measure(rows: readonly AudioRow[]) {
    for (const [track, meter] of meters) {
      if (rows.some((row) => row.track === track)) continue
      meter?.source.disconnect()
      meters.delete(track)
    }
    return rows.map((row) => ({ ...row, level: row.track ? levelOf(row.track) : 0 }))
  }

  return {
    measure,
    close() {
      measure([])
      context.close().catch(warn)
    },
  }
}
