/*
 * Shows what the server holds of the person's media, and removes single copies on request.
 * `useServerUsage` keeps the last usage, the last error and the id that is being removed. Answers
 * to a refresh, usage delivered through `onUsage` and answers to a removal all pass through its
 * `take`, so they follow the same rules. The row then turns that state into a hint, a list and
 * notes. The calls are optional, and a button whose call is absent is unavailable.
 */
import { useCallback, useEffect, useState } from 'react'
import { relativeSince, relativeUntil } from '../../../../../shared/days.ts'
import type { MediaUsageItem } from '../../../../../shared/frames/index.ts'
import {
  formatBytes,
  type MediaRequests,
  type MediaUsage,
  mediaServerUsageText,
  mediaUsageWhereLabel,
  retentionPickCopy,
} from '../../../../domains/media/index.ts'
import { useRead } from '../../../../ground/gateway/reask.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../../ground/ui/feedback/index.ts'
import { SettingsList, SettingsListItem, SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { SERVER_LABEL } from '../../entries/images.ts'
import styles from './storage.module.css'

type UsageCalls = Partial<Pick<MediaRequests, 'requestUsage' | 'removeServerCopy' | 'onUsage'>>

const UNREACHABLE = mediaServerUsageText(null)
const REMOVE_FAILED = 'Couldn’t remove that copy right now — try again.'
const REMOVE_QUESTION = {
  title: 'Remove the server copy?',
  body: 'The message stays, and every device that already downloaded it keeps it. A device that never loaded it will see "Deleted".',
  confirmLabel: 'Remove',
}

/** After a failure, the usage that is already shown stays. */
function useServerUsage({ requestUsage, removeServerCopy, onUsage }: UsageCalls) {
  const confirm = useConfirm()
  const [usage, setUsage] = useState<MediaUsage | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [removing, setRemoving] = useState<string | null>(null)

  // A null answer counts as a failure: it sets the error and leaves the old usage alone, while a
  // real answer replaces the usage and clears the error. Callers that pass only an answer get the
  // "unreachable" text. The empty dependency list keeps this function the same across renders, so
  // the `onUsage` effect doesn't subscribe again each time.
  const take = useCallback((answer: MediaUsage | null, failure = UNREACHABLE) => {
    if (answer) setUsage(answer)
    setError(answer ? null : failure)
  }, [])

  // The old error is cleared before asking. With no usage loaded yet, that makes `isAsking` true
  // again and the hint returns to "Checking the server…". With usage on screen, the list stays
  // while the new answer is on its way.
  const refresh = useCallback(() => {
    setError(null)
    void requestUsage?.().then(take)
  }, [requestUsage, take])

  useRead(refresh)
  // Whatever `onUsage` returns becomes the effect's cleanup, so it has to be a function that ends
  // the subscription, or undefined.
  useEffect(() => onUsage?.(take), [onUsage, take])

  async function remove(mediaId: string) {
    // The call is checked before the question, so nobody is asked to confirm something that can't
    // be done. Cancelling returns before `removing` is set.
    if (!removeServerCopy || !(await confirm(REMOVE_QUESTION))) return
    setRemoving(mediaId)
    // The list is replaced by the usage in the answer, not by dropping the item here, so the total
    // and the items change together.
    take(await removeServerCopy(mediaId), REMOVE_FAILED)
    setRemoving(null)
  }

  return { usage, error, isAsking: !usage && !error, removing, refresh, remove }
}

/**
 * Parts without a value are filtered out before joining, so no stray separators appear. A group
 * item kept for one day and without `serverUntil` reads like "In a group · sent … · kept 1 day".
 */
function metaOf({ conversationRef, createdAt, serverUntil, retention }: MediaUsageItem): string {
  return [
    `In ${mediaUsageWhereLabel(conversationRef)}`,
    relativeSince('sent', createdAt),
    serverUntil && relativeUntil('ends', serverUntil),
    retention && retentionPickCopy(retention).label.toLowerCase(),
  ]
    .filter(Boolean)
    .join(' · ')
}

export function ServerCopiesRow(calls: UsageCalls) {
  const { usage, error, isAsking, removing, refresh, remove } = useServerUsage(calls)

  // Undefined until there is usage. One id in `removing` makes every remove button unavailable, so
  // removals run one at a time, but only the matching item reads "Removing…".
  const copies = usage?.items.map((item) => (
    <SettingsListItem
      key={item.mediaId}
      title={formatBytes(item.bytes)}
      meta={metaOf(item)}
      actions={
        <Button
          variant="ghost-danger"
          className="small"
          aria-label={`Remove the server copy of the ${formatBytes(item.bytes)} attachment in ${mediaUsageWhereLabel(item.conversationRef)}`}
          unavailable={removing !== null || !calls.removeServerCopy}
          onClick={() => void remove(item.mediaId)}
        >
          {removing === item.mediaId ? 'Removing…' : 'Remove server copy'}
        </Button>
      }
    />
  ))

  // The error note sits inside the part that needs `usage`. When the very first request fails, the
  // hint alone says that the server can't be reached, and the message isn't shown twice.
  return (
    <SettingsRow
      wide
      id="chatMedia.server"
      label={SERVER_LABEL}
      hint={isAsking ? 'Checking the server…' : mediaServerUsageText(usage)}
      actions={
        <Button variant="ghost" unavailable={isAsking || !calls.requestUsage} onClick={refresh}>
          Refresh
        </Button>
      }
      control={
        usage && (
          <div className={styles.copies}>
            {usage.items.length > 0 ? (
              <SettingsList label="Largest attachments on the server">{copies}</SettingsList>
            ) : (
              <SettingsNote>Nothing of yours is on the server right now.</SettingsNote>
            )}
            {error && <SettingsNote tone="error">{error}</SettingsNote>}
          </div>
        )
      }
    />
  )
}
