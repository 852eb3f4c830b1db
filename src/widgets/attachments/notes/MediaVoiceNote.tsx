/*
 * Draws a voice message as a play button, a waveform slider, a time text and a speed button. Notes
 * share one voicePlayer: this component gives it an entry through useVoiceNote and reads the
 * playback state back as "active", which can be null. Presses and seeks go to the player with the
 * mediaId, and what they change returns through the hooks, so no playback state is kept here.
 * Without an active state, the attachment's own length and the download state are shown.
 */
import Download from 'lucide-react/icons/download'
import Pause from 'lucide-react/icons/pause'
import Play from 'lucide-react/icons/play'
import RotateCw from 'lucide-react/icons/rotate-cw'
import {
  formatVideoDuration,
  hasStarted,
  playbackRateLabel,
  useStreamedAttachment,
  useVoiceNote,
  useVoicePlayed,
  type VoicePlayerState,
  voicePlayer,
  voiceSelfId,
} from '../../../domains/media/index.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { ProgressRing } from '../ProgressRing.tsx'
import { Spinner } from '../parts.tsx'
import { blockedStatus, isDead, spokenStatus } from '../status.ts'
import type { CardProps } from '../types.ts'
import styles from './MediaVoiceNote.module.css'
import { Scrubber } from './Scrubber.tsx'
import { useVoiceEntry } from './use-voice-entry.ts'

/**
 * The formatter takes milliseconds, so seconds are multiplied first. The fallback stands in when
 * it returns nothing.
 */
const timeText = (sec: number) => formatVideoDuration(sec * 1000) ?? '0:00'

export function MediaVoiceNote(props: CardProps) {
  const { mediaId, waveform, durationMs = 0 } = props.attachment
  const item = useStreamedAttachment(props.attachment, props.senderId)
  const active = useVoiceNote(voicePlayer, useVoiceEntry(props, item))
  const played = useVoicePlayed(voicePlayer, mediaId)
  const mine = voiceSelfId() === props.senderId
  // One's own notes don't count as new, whether they were played or not.
  const isNew = !mine && !played
  const disabled = !item.media || isDead(item.shown)
  const status = blockedStatus(item.shown)
  // Uses || and not ??, so that a player duration of 0 also falls back to the attachment: 7500 ms
  // then gives 7.5 s.
  const lengthSec = active?.durationSec || durationMs / 1000
  // Keeps the shown position from passing the length: 7.6 s of a 7.5 s note counts as 7.5. Without
  // an active state the position is 0.
  const positionSec = Math.min(active?.positionSec ?? 0, lengthSec)
  const [position, total] = [timeText(positionSec), timeText(lengthSec)]

  return (
    <div className={classNames(styles.note, mine && styles.mine)} data-state={active?.status ?? item.shown}>
      <PlayButton
        label={`Voice message, ${total}${isNew ? ', not played' : ''}`}
        status={active?.status ?? 'idle'}
        downloadPct={item.shown === 'downloading' && !active ? item.pct : null}
        disabled={disabled}
        onPress={() => voicePlayer.toggle(mediaId)}
      />
      <Scrubber
        {...{ waveform, positionSec, lengthSec, disabled }}
        spoken={`${position} of ${total}`}
        followsDrag={active !== null && hasStarted(active)}
        onSeek={(fraction) => voicePlayer.seekFraction(mediaId, fraction)}
      />
      <div className={styles.meta}>
        {status ?? (active ? `${position} / ${total}` : total)}
        {isNew && !isDead(item.shown) && <i className={styles.unplayed} />}
        {active && <SpeedButton rate={active.rate} />}
      </div>
      <span className="sr" role="status">
        {spokenStatus(item.shown, status)}
      </span>
    </div>
  )
}

interface PlayButtonProps {
  label: string
  status: VoicePlayerState['status']
  /** Of a download that nobody waits for. */
  downloadPct: number | null
  disabled: boolean
  onPress(): void
}

const PLAY = { verb: 'Play', face: <Play className={`icon s ${styles.solid}`} aria-hidden /> }
/**
 * Needs a face for each status of the player, as PlayButton looks it up without a fallback.
 * Loading keeps the verb "Play", since nothing is heard yet, and only its face becomes a spinner.
 */
const FACES = {
  idle: PLAY,
  paused: PLAY,
  loading: { verb: 'Play', face: <Spinner /> },
  playing: { verb: 'Pause', face: <Pause className={`icon s ${styles.solid}`} aria-hidden /> },
  error: { verb: 'Retry', face: <RotateCw className="icon s" aria-hidden /> },
}

/**
 * Tests downloadPct against null, so a download at 0 percent already shows its ring and the
 * download mark. The caller passes a number only while the note has no active state, which is why
 * this can't cover the spinner of a note that the player is loading.
 */
function PlayButton({ label, status, downloadPct, disabled, onPress }: PlayButtonProps) {
  const { verb, face } = FACES[status]
  return (
    <Button
      type="button"
      className={classNames('bare', styles.play, downloadPct !== null && styles.downloading)}
      title={verb}
      aria-label={`${verb} ${label}`}
      aria-busy={status === 'loading' || undefined}
      disabled={disabled}
      unavailable={status === 'loading'}
      onClick={onPress}
    >
      {downloadPct === null ? face : <Download className="icon s" aria-hidden />}
      {downloadPct !== null && <ProgressRing percent={downloadPct} />}
    </Button>
  )
}

/**
 * The player's cycleRate is passed as it is, not wrapped in a function, so it has to work without
 * the player as its "this".
 */
const SpeedButton = ({ rate }: { rate: number }) => (
  <button
    type="button"
    className={classNames('bare', styles.speed, rate !== 1 && styles.faster)}
    title="Playback speed"
    aria-label={`Playback speed ${playbackRateLabel(rate)}`}
    onClick={voicePlayer.cycleRate}
  >
    {playbackRateLabel(rate)}
  </button>
)
