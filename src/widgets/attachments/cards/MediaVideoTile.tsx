/*
 * Shows a video first as a placeholder with one central button, and then as a player in the same
 * box once there is a `src`. `useVideo` holds the download and playing state; the tile derives its
 * status text, its button's face and its badges from that. A press either cancels a running
 * download or fetches and opens the video. As the player replaces the pressed button, the focus is
 * carried over by hand. Saving is separate: its button stands in the caption once the file is
 * ready.
 */
import Play from 'lucide-react/icons/play'
import RotateCw from 'lucide-react/icons/rotate-cw'
import X from 'lucide-react/icons/x'
import { useLayoutEffect, useRef } from 'react'
import { safeFileName, videoFileName } from '../../../../shared/media/file-names.ts'
import { formatBytes, formatVideoDuration, useVideo, type Video, type VideoSlot } from '../../../domains/media/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { FileName } from '../../../ground/ui/identity/index.ts'
import { focusIfDropped } from '../../../ground/ui/overlay/index.ts'
import { DownloadProgress, Placeholder, Spinner } from '../parts.tsx'
import { blockedStatus, COULD_NOT_PLAY, spokenStatus, statusWithProgress } from '../status.ts'
import type { CardProps } from '../types.ts'
import { useSaveCopy } from '../use-save-copy.ts'
import { FileButton } from './MediaFileCard.tsx'
import styles from './MediaVideoTile.module.css'

/**
 * One object for the whole module: every tile passes it to `useVideo`, so `holder` is shared
 * between them. Made inside the component, it would give each tile a slot of its own.
 */
const OPENED_TILE: VideoSlot = { holder: null }

function statusOf({ shown, pct, failed }: Video): string | undefined {
  // A failure to play counts only while the file is here. In other states, such as a new download,
  // the download's own status is shown.
  if (failed && shown === 'ready') return COULD_NOT_PLAY
  return shown === 'idle' || shown === 'ready' ? undefined : statusWithProgress(shown, pct)
}

/** Hands the focus from the pressed button to the player that replaces it. */
function useFocusIntoPlayer(src: string | null) {
  const player = useRef<HTMLVideoElement>(null)
  // A ref and not state, because noting a press needs no redraw.
  const hadFocus = useRef(false)
  // A layout effect runs once the player is in the document and before the browser paints, so the
  // focus isn't seen to jump.
  useLayoutEffect(() => {
    if (src && hadFocus.current) focusIfDropped(player.current)
    // One press moves the focus at most once: a later change of `src` finds the flag cleared and
    // leaves the focus alone.
    hadFocus.current = false
  }, [src])
  return { player, hadFocus }
}

export function MediaVideoTile({ attachment, senderId }: CardProps) {
  const video = useVideo(OPENED_TILE, attachment, senderId)
  const { media, shown, src } = video
  const { player, hadFocus } = useFocusIntoPlayer(src)
  const save = useSaveCopy()
  const name = safeFileName(attachment.name)
  const length = formatVideoDuration(attachment.durationMs)
  const status = statusOf(video)

  function press() {
    // Noted before the fetch starts, since the button is gone by the time `src` arrives.
    hadFocus.current = true
    if (shown === 'downloading') media?.cancelFile(attachment.mediaId)
    else void video.fetchAndOpen()
  }

  // `src` comes before `shown`: an open player reads as `playing`, although the file's own state
  // is still something like `ready`.
  return (
    <div data-state={src ? 'playing' : shown}>
      <div className={styles.box}>
        {src ? (
          // biome-ignore lint/a11y/useMediaCaption: a person's own video has none
          <video
            ref={player}
            src={src}
            aria-label={name}
            controls
            controlsList="nodownload"
            disablePictureInPicture
            autoPlay
            playsInline
            onError={video.opened.fail}
          />
        ) : (
          <>
            <Placeholder blurhash={attachment.blurhash} />
            {media && !blockedStatus(shown) && <CentreButton video={video} name={name} onPress={press} />}
            <div className={styles.badges}>
              {length && <span>{length}</span>}
              {status && <span className={styles.status}>{status}</span>}
            </div>
            {shown === 'downloading' && <DownloadProgress name={name} pct={video.pct} className={styles.progress} />}
          </>
        )}
      </div>
      <span className="sr" role="status">
        {spokenStatus(shown, status)}
      </span>
      <div className={styles.caption}>
        <FileName name={name} />
        <span className={styles.size}>{formatBytes(attachment.bytes)}</span>
        {media && shown === 'ready' && (
          <FileButton
            action="save"
            name={name}
            onPress={() => save(video.saveCopy(videoFileName(name, attachment.mime)))}
          />
        )}
      </div>
    </div>
  )
}

function faceOf({ shown, failed }: Video) {
  // The running download is tested before `failed`, so a retry shows Cancel at once even if the
  // earlier failure is still noted.
  if (shown === 'downloading')
    return { Icon: X, title: 'Cancel download', verb: 'Cancel downloading', look: styles.cancel }
  // Either failure offers Retry: the download's, or that of playing a file that is here.
  if (shown === 'failed' || failed) return { Icon: RotateCw, title: 'Retry', verb: 'Retry', look: '' }
  return { Icon: Play, title: 'Play', verb: 'Play', look: styles.play }
}

/** One element for Play, Cancel and Retry, so that it keeps the focus. A double click only starts. */
function CentreButton({ video, name, onPress }: { video: Video; name: string; onPress(): void }) {
  // The face changes while the element stays. During `opening` a spinner takes the icon's place
  // and the button is unavailable, so the video can't be opened twice.
  const { Icon, title, verb, look } = faceOf(video)
  return (
    <Button
      type="button"
      className={`bare ${styles.centre} ${look}`}
      title={title}
      aria-label={`${verb} ${name}`}
      unavailable={video.opening}
      singleClick
      onClick={onPress}
    >
      {video.opening ? <Spinner /> : <Icon className="icon l" aria-hidden />}
    </Button>
  )
}
