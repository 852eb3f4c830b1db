import { useEffect, useState } from 'react'
import type { CallEngine, PeerQuality } from '../../../domains/calls/index.ts'
import { useCallView } from '../view.ts'
import { audioRows, createLevelMeters } from './audio-levels.ts'
import styles from './overlays.module.css'

const REFRESH_MS = 120
const AUDIBLE_LEVEL = 0.001

const read = ({ room, share }: CallEngine, meters: ReturnType<typeof createLevelMeters>) => ({
  peers: room.mesh()?.getPeerStates() ?? [],
  quality: room.quality.get(),
  rows: meters.measure(audioRows([...room.state.get().participants.values()], share.state.get().sharedAudioTrack)),
})

function useReadings(engine: CallEngine) {
  const [readings, setReadings] = useState<ReturnType<typeof read>>({ peers: [], quality: {}, rows: [] })
  useEffect(() => {
    const meters = createLevelMeters()
    let last = Number.NEGATIVE_INFINITY
    let frame = requestAnimationFrame(function refresh(now) {
      frame = requestAnimationFrame(refresh)
      if (now - last < REFRESH_MS) return
      last = now
      setReadings(read(engine, meters))
    })
    return () => {
      cancelAnimationFrame(frame)
      meters.close()
    }
  }, [engine])
  return readings
}

function figures(quality: PeerQuality | undefined): string {
  if (!quality) return ''
  const { rtt, lossPct, kbps } = quality
  return ` · ${rtt === null ? '–' : `${rtt}ms`} · loss ${lossPct === null ? '–' : `${lossPct.toFixed(1)}%`} · ${kbps}kbps`
}

export function AudioDebug() {
  const { peers, quality, rows } = useReadings(useCallView().engine)
  return (
    <div className={styles.debug} data-theme="dark">
      <b>Audio debug · Ctrl+Shift+D</b>
      {peers.map(({ id, name, conn, ice }) => (
        <p key={id}>
          <bdi>{name}</bdi>: <span className={conn === 'connected' ? styles.healthy : styles.warning}>{conn}</span> /
          ice {ice}
          {figures(quality[id])}
        </p>
      ))}
      {peers.length > 0 && <hr />}
      {rows.length === 0 && <p>no audio tracks yet</p>}
      {rows.map(({ key, label, track, level }) => (
        <p key={key}>
          {label}
          {track && ` [${track.readyState}${track.muted ? ' · muted' : ''}]`}
          <span className={styles.level}>
            <i data-lit={level > AUDIBLE_LEVEL} style={{ width: `${Math.min(100, Math.round(level * 400))}%` }} />
          </span>
        </p>
      ))}
    </div>
  )
}
