/*
 * Draws the image settings and holds no state of its own. Values and setters arrive through
 * `chatMedia`, so a change goes out through a setter and comes back as a new prop. The retention
 * and server rows are drawn only while `tiersEnabled` is true. `StoredImagesRows` takes no props,
 * because it reads the device's store itself.
 */
import { knownMediaRetentionPick } from '../../../../../shared/media/retention.ts'
import { effectiveRetentionPick, retentionPickCopy, retentionPicks } from '../../../../domains/media/index.ts'
import { DEFAULT_MEDIA_RETENTION } from '../../../../ground/prefs/index.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import { AUTO_DOWNLOAD_LABEL, CLEANUP_LABEL, RETENTION_LABEL } from '../../entries/images.ts'
import type { PaneProps } from '../../page.ts'
import { ServerCopiesRow } from './ServerCopiesRow.tsx'
import { StoredImagesRows } from './StoredImagesRows.tsx'

const SECTION_HINT =
  'Images you send and receive are stored on this device — the server only ever holds an encrypted relay copy.'
const PER_MESSAGE = 'You can pick differently for one message in the composer.'
const SEALED = 'Pictures are sealed to the devices in the conversation — the server never holds the key.'

/** In days. */
const CLEANUP_OPTIONS = [0, 7, 30, 90]

export function ChatMediaSettingsSection({ chatMedia }: Pick<PaneProps, 'chatMedia'>) {
  // A select hands back a string, so the chosen days go through `Number` before they are stored:
  // "30" becomes 30, which matches its option again on the next render. Zero is a real choice
  // here, shown as "Never", and must not be treated as a missing value.
  return (
    <SettingsSection title="Images" hint={SECTION_HINT}>
      <SettingsRow
        id="chatMedia.autoDownload"
        label={AUTO_DOWNLOAD_LABEL}
        hint={HINTS['chatMedia.autoDownload']}
        checked={chatMedia.autoDownloadFromFriends}
        onChange={chatMedia.setAutoDownload}
      />
      {chatMedia.tiersEnabled && <RetentionRow {...chatMedia} />}
      {chatMedia.tiersEnabled && <ServerCopiesRow {...chatMedia} />}
      <SettingsRow
        id="chatMedia.cleanup"
        label={CLEANUP_LABEL}
        hint={HINTS['chatMedia.cleanup']}
        control={
          <select
            className="select"
            aria-label={CLEANUP_LABEL}
            value={chatMedia.autoCleanupDays}
            onChange={(event) => chatMedia.setAutoCleanupDays(Number(event.target.value))}
          >
            {CLEANUP_OPTIONS.map((days) => (
              <option key={days} value={days}>
                {days === 0 ? 'Never' : `After ${days} days`}
              </option>
            ))}
          </select>
        }
      />
      <StoredImagesRows />
    </SettingsSection>
  )
}

/** A stored choice that the server doesn't offer stays stored, until the person picks another. */
function RetentionRow({ directEnabled, defaultRetention, setDefaultRetention }: PaneProps['chatMedia']) {
  // The picks depend on `directEnabled`, so a choice that was stored earlier can be missing from
  // them.
  const picks = retentionPicks({ tiers: true, direct: directEnabled })
  // Worked out on each render and never written back. With `direct` stored and `directEnabled`
  // false, the select shows `30d` while the stored value stays `direct`. Only the select's
  // `onChange` calls the setter.
  const shown = effectiveRetentionPick(defaultRetention, picks) ?? DEFAULT_MEDIA_RETENTION
  const hint = `${retentionPickCopy(shown).hint} ${PER_MESSAGE}`
  // The sentence about the server not holding the key is left off for `direct`. In `onChange`, a
  // value that `knownMediaRetentionPick` doesn't know falls back to the pick on screen.
  return (
    <SettingsRow
      id="chatMedia.retention"
      label={RETENTION_LABEL}
      hint={shown === 'direct' ? hint : `${hint} ${SEALED}`}
      control={
        <select
          className="select"
          aria-label={RETENTION_LABEL}
          value={shown}
          onChange={(event) => setDefaultRetention(knownMediaRetentionPick(event.target.value) ?? shown)}
        >
          {picks.map((pick) => (
            <option key={pick} value={pick}>
              {retentionPickCopy(pick).short}
            </option>
          ))}
        </select>
      }
    />
  )
}
