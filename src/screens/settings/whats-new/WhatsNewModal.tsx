/*
 * Draws the release notes as a dialog with a count of new releases, the list itself and a footer
 * holding the switch for automatic opening. The caller owns the entries and the switch and hears
 * of changes through callbacks; what is kept here is how far the list is unfolded. The number of
 * new releases is worked out once and passed to the list, where it decides both the badges and how
 * many releases are drawn at least. New releases are recognised by their place, so the entries
 * must come newest first.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { Button, Toggle } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { MessageContent } from '../../../widgets/messages/index.ts'
import { entriesSince, type WhatsNewEntry } from './entries.ts'
import styles from './WhatsNewModal.module.css'

const WHATS_NEW_PAGE = 12
const WHATS_NEW_STEP = 25

interface WhatsNewModalProps {
  entries: readonly WhatsNewEntry[]
  highlightSince: string | null
  autoShow: boolean
  onSetAutoShow(autoShow: boolean): void
  onClose(): void
}

export function WhatsNewModal({ entries, highlightSince, autoShow, onSetAutoShow, onClose }: WhatsNewModalProps) {
  // Without a mark nothing counts as new. The check is needed because entriesSince hands back all
  // entries for null.
  const newCount = highlightSince ? entriesSince(entries, highlightSince).length : 0
  const gotIt = useRef<HTMLButtonElement>(null)
  return (
    <Modal
      ariaLabel="What's new"
      title={newCount > 0 ? "What's new" : 'Release notes'}
      className={`w3 ${styles.dialog}`}
      initialFocusRef={gotIt}
      onClose={onClose}
    >
      {newCount > 0 && (
        <p className={styles.since}>
          {newCount} {newCount === 1 ? 'update' : 'updates'} since you were last here
        </p>
      )}
      <Releases entries={entries} newCount={newCount} />
      <footer className={styles.footer}>
        <Toggle checked={autoShow} onChange={onSetAutoShow}>
          Show release notes automatically after updates
        </Toggle>
        <Button ref={gotIt} type="button" variant="primary" onClick={() => onClose()}>
          Got it
        </Button>
      </footer>
    </Modal>
  )
}

function Releases({ entries, newCount }: { entries: readonly WhatsNewEntry[]; newCount: number }) {
  const [shown, setShown] = useState(WHATS_NEW_PAGE)
  // Raised during the render, which React then repeats before it paints, so no new release hides
  // behind the button. With 30 new ones the list starts at 30 instead of 12; after that the
  // condition is false and the repeating ends.
  if (newCount > shown) setShown(newCount)

  const list = useRef<HTMLElement>(null)
  const [firstRevealed, setFirstRevealed] = useState<number>()
  useLayoutEffect(() => {
    // The old count is the index of the first article just added: after 12 drawn ones that is the
    // thirteenth. The pressed button may be gone by now, and the focus would go with it.
    if (firstRevealed !== undefined) list.current?.querySelectorAll('article')[firstRevealed]?.focus()
  }, [firstRevealed])

  function showOlder() {
    setFirstRevealed(shown)
    setShown(shown + WHATS_NEW_STEP)
  }
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
    <section ref={list} className={`body ${styles.releases}`} aria-label="Releases" tabIndex={0}>
      {entries.length === 0 && <p>No release notes yet.</p>}
      {entries.slice(0, shown).map((entry, place) => (
        <Release key={`${entry.version} ${entry.date}`} entry={entry} isNew={place < newCount} />
      ))}
      {entries.length > shown && (
        <Button type="button" variant="ghost" className="wide" onClick={showOlder}>
          Show older releases <span className={styles.faint}>{entries.length - shown} more</span>
        </Button>
      )}
    </section>
  )
}

/** The notes are wrapped for their file, and in a chat body every line break counts. */
const unwrapped = (body: string) => body.replace(/(?<=\S)\n *(?![-*] |\s)/g, ' ')

function Release({ entry: { version, date, body }, isNew }: { entry: WhatsNewEntry; isNew: boolean }) {
  return (
    <article className={styles.release} tabIndex={-1}>
      <header>
        <h3>v{version}</h3>
        <span className={styles.faint}>{date}</span>
        {isNew && <span className="chip accent">New</span>}
      </header>
      <MessageContent body={unwrapped(body)} />
    </article>
  )
}
