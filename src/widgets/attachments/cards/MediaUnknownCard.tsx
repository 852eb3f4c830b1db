/*
 * Draws a muted card without a button for an attachment whose kind has no view here, using only
 * its name.
 */
import CircleArrowUp from 'lucide-react/icons/circle-arrow-up'
import { safeFileName } from '../../../../shared/media/file-names.ts'
import { UNKNOWN_ATTACHMENT_COPY } from '../../../domains/media/index.ts'
import type { CardProps } from '../types.ts'
import { CardFrame } from './CardFrame.tsx'

/** Stands in for a kind that only a newer version draws. */
export function MediaUnknownCard({ attachment: { name } }: Pick<CardProps, 'attachment'>) {
  // An absent name and an empty one both become "Attachment", so the card always has words to
  // show.
  const shownName = name ? safeFileName(name) : 'Attachment'
  return (
    <CardFrame
      icon={CircleArrowUp}
      name={shownName}
      state="unknown-kind"
      tone="muted"
      about={UNKNOWN_ATTACHMENT_COPY}
    />
  )
}
