import { useEffect } from 'react'
import type { Source } from '../../../ground/state/source.ts'
import { createStore, useOnce } from '../../../ground/state/store.ts'
import { watchLevels } from './level.ts'
import { createSpeakingDetector, type MonitorResult, NOBODY_SPEAKING } from './speaking.ts'

interface MonitorItem {
  id: string
  stream: MediaStream | null
  self: boolean
}

const trackOf = ({ stream }: MonitorItem) => stream?.getAudioTracks()[0]

const signatureOf = (items: readonly MonitorItem[]) =>
  items.map((item) => `${item.id}:${trackOf(item)?.id ?? 'x'}:${item.self ? 's' : ''}`).join(',')

export function createAudioMonitor() {
  const store = createStore(NOBODY_SPEAKING)
  let signature = ''
  let stopWatching: (() => void) | null = null

  /** Cheap while the items and their first audio tracks stay the same. */
  function setItems(items: readonly MonitorItem[]) {
    const next = signatureOf(items)
    if (next === signature) return
    signature = next
    stopWatching?.()
    stopWatching = null
    const heard = items.filter(trackOf)
    if (heard.length === 0) return store.set(NOBODY_SPEAKING)
    const detect = createSpeakingDetector(heard)
    const tracks = heard.flatMap((item) => trackOf(item) ?? [])
    stopWatching = watchLevels(tracks, (levels, now) => store.set(detect(levels, now)))
  }

  const state: Source<MonitorResult> = store
  return { state, setItems, stop: () => setItems([]) }
}

/** Returns a source, so that speaking redraws only the tiles that select it. */
export function useAudioMonitor(items: readonly MonitorItem[]): Source<MonitorResult> {
  const monitor = useOnce(createAudioMonitor)
  // After every draw: a stream's tracks change while the stream stays the same.
  useEffect(() => monitor.setItems(items))
  useEffect(() => monitor.stop, [monitor])
  return monitor.state
}
