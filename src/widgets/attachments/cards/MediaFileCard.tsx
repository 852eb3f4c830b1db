/*
 * Draws a file as a card with at most one button, whose action follows from the download state.
 * `useStreamedAttachment` supplies that state and the means to download or copy, and
 * `MediaFileCard` turns it into a tone, a status line, a progress bar and a `FileButton`. The
 * press goes back to the media client, whose next state changes the same button.
 */
import Download from 'lucide-react/icons/download'
import FileIcon from 'lucide-react/icons/file'
import RotateCw from 'lucide-react/icons/rotate-cw'
import Save from 'lucide-react/icons/save'
import X from 'lucide-react/icons/x'
import { safeFileName } from '../../../../shared/media/file-names.ts'
import { FILE_CARD_COPY, type FileCardState, formatBytes, useStreamedAttachment } from '../../../domains/media/index.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { DownloadProgress } from '../parts.tsx'
import { isDead, statusWithProgress } from '../status.ts'
import type { CardProps } from '../types.ts'
import { useSaveCopy } from '../use-save-copy.ts'
import { CardFrame } from './CardFrame.tsx'
import styles from './cards.module.css'

/**
 * An empty `text` makes the button an icon alone, so `spoken` is what names it. The file's name is
 * part of every spoken label, which tells the buttons of several cards apart.
 */
const ACTIONS = {
  download: { icon: Download, text: 'Download', spoken: (name: string) => `Download ${name}` },
  retry: { icon: RotateCw, text: 'Retry', spoken: (name: string) => `Retry downloading ${name}` },
  cancel: { icon: X, text: '', spoken: (name: string) => `Cancel downloading ${name}` },
  save: { icon: Save, text: 'Save as…', spoken: (name: string) => `Save ${name} as…` },
}

/**
 * One element for every action, so that it keeps the focus from "Download" to "Save as…". The second click of a double
 * click must not cancel what the first has started.
 */
export function FileButton({ action, name, onPress }: { action: keyof typeof ACTIONS; name: string; onPress(): void }) {
  const { icon: Icon, text, spoken } = ACTIONS[action]
  return (
    <Button
      type="button"
      variant={action === 'download' ? 'primary' : 'neutral'}
      className={classNames(text ? 'small' : 'icon-btn', styles.action)}
      aria-label={spoken(name)}
      title={action === 'cancel' ? 'Cancel download' : undefined}
      singleClick
      onClick={onPress}
    >
      <Icon className="icon s" aria-hidden />
      {text && <span>{text}</span>}
    </Button>
  )
}

function toneOf(shown: FileCardState) {
  // The two errors are tested first, so they keep the error tone whatever `isDead` says of them.
  if (shown === 'failed' || shown === 'key-unavailable') return 'error'
  return isDead(shown) ? 'muted' : undefined
}

export function MediaFileCard({ attachment, senderId }: CardProps) {
  const { media, shown, pct, download, saveCopy } = useStreamedAttachment(attachment, senderId)
  const save = useSaveCopy()
  // The cleaned name serves the card, the button's label and the saved copy, so a person saves
  // under the name that was shown.
  const name = safeFileName(attachment.name)
  // `ready` always means save. Other states take their action from the copy table, and one without
  // an action gets no button.
  const action = shown === 'ready' ? 'save' : FILE_CARD_COPY[shown].action

  // Download and retry both end in the last branch, as a retry is just another download.
  function press() {
    if (action === 'cancel') media?.cancelFile(attachment.mediaId)
    else if (action === 'save') save(saveCopy(name))
    else void download()
  }

  return (
    <CardFrame
      icon={FileIcon}
      name={name}
      state={shown}
      tone={toneOf(shown)}
      about={`${formatBytes(attachment.bytes)} · ${statusWithProgress(shown, pct)}`}
      progress={shown === 'downloading' && <DownloadProgress name={name} pct={pct} className={styles.progress} />}
    >
      {media && action && <FileButton action={action} name={name} onPress={press} />}
    </CardFrame>
  )
}
