/*
 * Explains in a tile why its picture isn't shown. mediaTileFace turns the state into a label, a
 * spoken text and perhaps an action, and this code adds the icon. The same plate is then put into
 * a button when there is an action, or into a plain note when there is none.
 */
import type { LucideIcon } from 'lucide-react'
import Download from 'lucide-react/icons/download'
import Hourglass from 'lucide-react/icons/hourglass'
import ImageOff from 'lucide-react/icons/image-off'
import KeyRound from 'lucide-react/icons/key-round'
import Lock from 'lucide-react/icons/lock'
import RotateCw from 'lucide-react/icons/rotate-cw'
import SearchX from 'lucide-react/icons/search-x'
import Send from 'lucide-react/icons/send'
import { type MediaTileState, mediaTileFace } from '../../../domains/media/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Spinner } from '../parts.tsx'
import styles from './MediaImage.module.css'

const REQUEST_ICON = Send
const STATE_ICON: Partial<Record<MediaTileState, LucideIcon>> = {
  placeholder: Download,
  failed: RotateCw,
  'not-allowed': Lock,
  'waiting-key': KeyRound,
  'key-unavailable': Lock,
  requested: Hourglass,
  unservable: SearchX,
}
/**
 * Matters only for faces without an action: these states get the role "status", so that screen
 * readers announce them when they appear, and the others get "note".
 */
const ANNOUNCED: readonly MediaTileState[] = ['retrying', 'requested', 'unservable']

interface TileOverlayProps {
  state: MediaTileState
  canRequest: boolean
  /** A request waits for its answer. */
  busy: boolean
  onTap(): void
}

/** Says why a picture isn't shown, as a button where a press can change that. */
export function TileOverlay({ state, canRequest, busy, onTap }: TileOverlayProps) {
  const face = mediaTileFace(state, canRequest)
  const spoken = face.spoken('Image')
  // A request takes its own icon whatever the state is. A state that the table leaves out falls
  // back to ImageOff.
  const Icon = face.action === 'request' ? REQUEST_ICON : (STATE_ICON[state] ?? ImageOff)
  // Hidden from screen readers because both branches below give the spoken text themselves, and
  // the short label would otherwise be read as well.
  const plate = (
    <span className={styles.face} aria-hidden>
      {busy || state === 'retrying' ? <Spinner small /> : <Icon className="icon s" />}
      <span className={styles.label}>{face.label}</span>
    </span>
  )

  if (!face.action) {
    return (
      <div className={styles.note} role={ANNOUNCED.includes(state) ? 'status' : 'note'}>
        {plate}
        <span className="sr">{spoken}</span>
      </div>
    )
  }
  return (
    <Button
      type="button"
      className={`bare ${styles.action}`}
      title={spoken}
      aria-label={spoken}
      aria-busy={busy || undefined}
      unavailable={busy}
      onClick={onTap}
    >
      {plate}
    </Button>
  )
}
