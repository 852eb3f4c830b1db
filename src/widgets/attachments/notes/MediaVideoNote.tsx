/*
 * Draws a video message as one round button whose behaviour comes from useVideoNote. The hook
 * decides between the silent loop, playback with sound and the pause, and hands over the refs, the
 * tap handler and the way back to the loop. The state kept here is the percentage for the ring,
 * fed by the video's time events. Until there is a src, the circle shows the placeholder and a
 * mark, and the download state takes the place of the playback state.
 */
import Download from 'lucide-react/icons/download'
import Play from 'lucide-react/icons/play'
import RotateCw from 'lucide-react/icons/rotate-cw'
import VolumeX from 'lucide-react/icons/volume-x'
import { type SyntheticEvent, useState } from 'react'
import { formatVideoDuration, type Video } from '../../../domains/media/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { ProgressRing } from '../ProgressRing.tsx'
import { Placeholder } from '../parts.tsx'
import { blockedStatus, COULD_NOT_PLAY, isDead, spokenStatus } from '../status.ts'
import type { CardProps } from '../types.ts'
import styles from './MediaVideoNote.module.css'
import { useVideoNote } from './use-video-note.ts'

function centreMark({ shown, pct, failed }: Video) {
  if (shown === 'downloading') return `${pct}%`
  // Tested before "ready", because a stored video can still fail to play: it then offers another
  // try instead of the Play mark.
  if (failed || shown === 'failed') return <RotateCw className="icon l" />
  return shown === 'ready' ? <Play className="icon l" /> : <Download className="icon l" />
}

/** A round video that loops silently, and plays once with sound after a tap. */
export function MediaVideoNote(props: CardProps) {
  const { video, playback, circle, element, tap, backToLoop } = useVideoNote(props)
  const { media, shown, src } = video
  const [percent, setPercent] = useState(0)
  // Sets both muted and loop. A looping video fires no ended event, so loop has to be off during
  // playback with sound, or onEnded would not bring the silent loop back.
  const isSilent = playback === 'loop'
  const length = formatVideoDuration(props.attachment.durationMs) ?? ''
  // A blocked status comes first, and the playback failure shows only when there is none. The
  // badge then shows the status in place of the length.
  const status = blockedStatus(shown) ?? (video.failed ? COULD_NOT_PLAY : undefined)
  const label = `Video message, ${length}`

  function followTime({ currentTarget: { currentTime, duration } }: SyntheticEvent<HTMLVideoElement>) {
    // The ring's value stays at 0 during the loop. The test on duration also turns away NaN, which
    // a video reports before its metadata has loaded. At 3 s of 12 s the result is 25.
    setPercent(!isSilent && duration > 0 ? (currentTime / duration) * 100 : 0)
  }

  return (
    <div className={styles.note} data-state={src ? playback : shown}>
      <button
        ref={circle}
        type="button"
        className={classNames('bare', styles.circle, !isSilent && styles.large)}
        aria-label={playback === 'sound' ? `Pause ${label}` : `Play ${label} with sound`}
        disabled={!media || isDead(shown)}
        onClick={tap}
      >
        <Placeholder blurhash={props.attachment.blurhash} />
        {src && (
          <video
            ref={element}
            src={src}
            muted={isSilent}
            loop={isSilent}
            autoPlay
            playsInline
            disablePictureInPicture
            controlsList="nodownload"
            tabIndex={-1}
            aria-hidden
            onResize={({ currentTarget }) => video.judgeSize(currentTarget)}
            onTimeUpdate={followTime}
            onEnded={backToLoop}
            onError={video.opened.fail}
          />
        )}
        {!isSilent && <ProgressRing percent={percent} />}
        {((!src && !isDead(shown)) || playback === 'paused') && (
          <span className={styles.mark}>{centreMark(video)}</span>
        )}
        {(status || length) && (
          <span className={styles.badge}>
            {src && isSilent && <VolumeX className="icon xs" />}
            {status ?? length}
          </span>
        )}
      </button>
      <span className="sr" role="status">
        {spokenStatus(shown, status)}
      </span>
    </div>
  )
}
