import LoaderCircle from 'lucide-react/icons/loader-circle'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import VolumeX from 'lucide-react/icons/volume-x'
import { useState } from 'react'
import { DEFAULT_PEER_AUDIO, type SinkState } from '../../../domains/calls/index.ts'
import { type ByKey, withKey } from '../../../ground/state/records.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { useStore } from '../../../ground/state/store.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { AudioSink } from '../../../widgets/calls/index.ts'
import type { CallTile } from '../tiles.ts'
import { useCallView } from '../view.ts'
import { audibilityFault, gainOf, type Listening } from './audibility.ts'
import styles from './Tile.module.css'

export const usePeerAudio = (pid: string) =>
  useSelected(useCallView().engine.room.peerAudio, ({ peerAudio }) => peerAudio[pid] ?? DEFAULT_PEER_AUDIO)

export function useListening(pid: string): Listening {
  const { engine, outputVolume } = useCallView()
  const deafened = useSelected(engine.media.state, (media) => media.deafened)
  return { ...usePeerAudio(pid), deafened, outputVolume: useStore(outputVolume) }
}

interface MemberSoundProps {
  tile: CallTile
  listening: Listening
  speaking: boolean
  silenced: string | null
}

/** Plays a member's audio tracks, and says at the top of the tile why they can't be heard. */
export function MemberSound({ tile, listening, speaking, silenced }: MemberSoundProps) {
  const { engine, sinkId, onSinkError } = useCallView()
  const [reports, setReports] = useState<ByKey<SinkState>>({})
  const [replayToken, setReplayToken] = useState(0)
  const [heardSpeech, setHeardSpeech] = useState(false)
  if (speaking && !heardSpeech) setHeardSpeech(true)

  const tracks = tile.stream?.getAudioTracks() ?? []
  const { getAudioKind } = engine.room.peerAudio.get()
  const fault = audibilityFault(
    tile.personName,
    tracks.flatMap(({ id }) => reports[id] ?? []),
    heardSpeech,
  )
  return (
    <>
      {tracks.map((track) => (
        <AudioSink
          key={track.id}
          track={track}
          volume={gainOf(getAudioKind(tile.pid, track), listening)}
          sinkId={sinkId}
          replayToken={replayToken}
          onState={(trackId, state) => setReports((held) => withKey(held, trackId, state))}
          onSinkError={onSinkError}
        />
      ))}
      <StatePill
        reconnecting={tile.reconnecting}
        fault={fault}
        unheard={speaking ? silenced : null}
        onReplay={() => setReplayToken((token) => token + 1)}
      />
    </>
  )
}

interface StatePillProps {
  reconnecting: boolean
  fault: string | null
  unheard: string | null
  onReplay(): void
}

function StatePill({ reconnecting, fault, unheard, onReplay }: StatePillProps) {
  if (reconnecting) {
    return (
      <p className={styles.pill}>
        <LoaderCircle className="icon xs spin" aria-hidden />
        Reconnecting…
      </p>
    )
  }
  if (fault) {
    return (
      <p role="status" className={styles.pill} data-fault>
        <TriangleAlert className="icon xs" aria-hidden />
        {fault}
        <Button className="small" onClick={onReplay}>
          Play audio
        </Button>
      </p>
    )
  }
  if (!unheard) return null
  return (
    <p className={styles.pill}>
      <VolumeX className="icon xs" aria-hidden />
      {unheard}
    </p>
  )
}
