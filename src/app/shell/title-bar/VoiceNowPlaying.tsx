import Pause from 'lucide-react/icons/pause'
import Play from 'lucide-react/icons/play'
import X from 'lucide-react/icons/x'
import {
  formatVideoDuration,
  playbackRateLabel,
  useVoicePlayerState,
  type VoicePlayer,
  type VoicePlayerState,
  voicePlayer,
} from '../../../domains/media/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import styles from './TitleBar.module.css'

function progressLine({ positionSec, durationSec, upNext }: VoicePlayerState): string {
  const position = formatVideoDuration(positionSec * 1000) ?? '0:00'
  const duration = formatVideoDuration(durationSec * 1000) ?? ''
  return `Voice message · ${position} / ${duration}${upNext > 0 ? ` · next: ${upNext} more` : ''}`
}

/** The controls of the playing voice message, visible on every screen. */
export function VoiceNowPlaying({ player = voicePlayer }: { player?: VoicePlayer }) {
  const state = useVoicePlayerState(player)
  const { mediaId, status, label, rate } = state
  if (!mediaId || status === 'idle' || status === 'error') return null

  const playing = status === 'playing'
  const speed = playbackRateLabel(rate)
  return (
    <section className={styles.voice} aria-label="Voice message playing">
      <IconButton
        small
        icon={playing ? Pause : Play}
        label={playing ? 'Pause voice message' : 'Play voice message'}
        unavailable={status === 'loading'}
        onClick={() => (playing ? player.pause() : player.resume())}
      />
      <b className="cut">{label || 'Voice message'}</b>
      <span className="num">{progressLine(state)}</span>
      <button
        type="button"
        className={classNames('icon-btn small num', rate !== 1 && 'active', styles.rate)}
        aria-label={`Playback speed ${speed}`}
        onClick={() => player.cycleRate()}
      >
        {speed}
      </button>
      <IconButton small icon={X} label="Stop voice message" title="Stop" onClick={() => player.stop()} />
    </section>
  )
}
