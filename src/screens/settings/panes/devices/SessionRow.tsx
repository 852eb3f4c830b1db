/*
 * Draws one signed-in device as a list item, with a glyph for its platform, its name, its times
 * and a button to sign it out. The device in use gets a chip instead of the button.
 */
import CircleQuestionMark from 'lucide-react/icons/circle-question-mark'
import Monitor from 'lucide-react/icons/monitor'
import Smartphone from 'lucide-react/icons/smartphone'
import type { SessionRecord } from '../../../../../shared/frames/index.ts'
import { Button, classNames } from '../../../../ground/ui/controls/index.ts'
import { SettingsChip, SettingsListItem } from '../../../../ground/ui/rows/index.ts'
import styles from './devices.module.css'
import { sessionActivityLabel, sessionMediaKeysLabel, sessionSignedInLabel } from './session-words.ts'

const GLYPHS = new Map([
  ['android', Smartphone],
  ['desktop', Monitor],
])

export function SessionRow({ session, onSignOut }: { session: SessionRecord; onSignOut(): void }) {
  const { label, current } = session
  // A platform that isn't in the map gets the question mark, so a new kind of client still has a
  // row.
  const Glyph = GLYPHS.get(session.platform) ?? CircleQuestionMark
  // One moment serves all the labels, so they can't disagree. They age only when the row is drawn
  // again.
  const now = Date.now()
  const mediaKeys = sessionMediaKeysLabel(session, now)
  return (
    <SettingsListItem
      current={current}
      lead={<Glyph className={classNames('icon', session.online && styles.online)} aria-hidden />}
      title={
        <>
          <bdi>{label}</bdi>
          {current && <SettingsChip tone="accent">This device</SettingsChip>}
        </>
      }
      meta={
        <>
          {sessionActivityLabel(session, now)} · {sessionSignedInLabel(session.createdAt, now)}
          {mediaKeys && <div>{mediaKeys}</div>}
        </>
      }
      actions={
        !current && (
          <Button variant="ghost-danger" className="small" aria-label={`Sign out ${label}`} onClick={onSignOut}>
            Sign out
          </Button>
        )
      }
    />
  )
}
