/*
 * Draws one direct item as a card: an icon and noun for its kind, its size, and a line that says
 * how the delivery stands. The words come from `directTileCopy`, fed with the view, the people
 * involved and a clock for the countdown. The card keeps no state of its own; pressing Get only
 * calls `onWant`, and the result comes back as a new `view`.
 */
import CircleDot from 'lucide-react/icons/circle-dot'
import Download from 'lucide-react/icons/download'
import FileIcon from 'lucide-react/icons/file'
import ImageIcon from 'lucide-react/icons/image'
import Mic from 'lucide-react/icons/mic'
import Video from 'lucide-react/icons/video'
import type { AttachmentDescriptor } from '../../../../shared/frames/index.ts'
import { safeFileName } from '../../../../shared/media/file-names.ts'
import {
  type DirectView,
  type DirectWho,
  directCountdownUntil,
  directTileCopy,
  formatBytes,
  useDirectClock,
} from '../../../domains/media/index.ts'
import { Button, classNames, styleVariables } from '../../../ground/ui/controls/index.ts'
import { CardFrame } from '../cards/CardFrame.tsx'
import cards from '../cards/cards.module.css'

/**
 * Shared by `file` and `unknown`, so the lookup by kind finds an entry for either.
 */
const FILE = { noun: 'File', icon: FileIcon }
const KINDS = {
  image: { noun: 'Picture', icon: ImageIcon },
  video: { noun: 'Video', icon: Video },
  voice: { noun: 'Voice message', icon: Mic },
  videonote: { noun: 'Video message', icon: CircleDot },
  file: FILE,
  unknown: FILE,
}

/**
 * States in which the item can no longer be had. The card is muted for them.
 */
const GONE = ['unservable', 'deleted', 'not-allowed']

interface DirectCardProps {
  attachment: AttachmentDescriptor
  view: DirectView
  who: DirectWho
  onWant(): void
}

/** A Direct-only item that isn't on this device. */
export function DirectCard({ attachment, view, who, onWant }: DirectCardProps) {
  // The view decides until when to count, the clock follows that moment, and the copy is worked
  // out anew from both at each draw.
  const copy = directTileCopy(view, who, useDirectClock(directCountdownUntil(view)))
  const { noun, icon } = KINDS[attachment.kind]
  // Without a name the noun stands in, so a nameless image is called "Picture" on the card and in
  // the button's label.
  const name = attachment.name ? safeFileName(attachment.name) : noun
  const about = `${formatBytes(attachment.bytes)} · ${copy.label}`
  // A view may have no state yet; `unknown` then goes into `data-state`.
  const state = view.state ?? 'unknown'
  // Only a `progress` of null leaves out the bar while sending; 0 draws an empty one. The fraction
  // is held between 0 and 1 first, so 1.2 gives 100% and not 120%.
  return (
    <CardFrame
      icon={icon}
      name={name}
      state={state}
      tone={GONE.includes(state) ? 'muted' : undefined}
      about={<span title={about}>{about}</span>}
      progress={state === 'sending' && view.progress !== null && <Progress fraction={view.progress} />}
    >
      {copy.action && (
        <Button
          type="button"
          variant="primary"
          className={classNames('small', cards.action)}
          aria-label={copy.spoken(name)}
          onClick={onWant}
        >
          <Download className="icon s" aria-hidden />
          <span>Get</span>
        </Button>
      )}
    </CardFrame>
  )
}

/** The card's line says the number. */
const Progress = ({ fraction }: { fraction: number }) => (
  <div className={classNames('progress', cards.progress)} aria-hidden>
    <i style={styleVariables({ '--value': `${Math.round(Math.min(1, Math.max(0, fraction)) * 100)}%` })} />
  </div>
)
