/*
 * Draws the strip that stands above the calendar while a member's calendar is edited: who it is,
 * how the loading of their hours went, and the ways on to the corrections or out. It keeps no
 * state of its own: the hours' state and their retry come from the member's calendar, and both
 * ways on are callbacks of the page.
 */
import { useEffect, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { RosterMember } from '../../../../shared/frames/index.ts'
import type { MemberCalendar } from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { MemberAvatar } from '../views/MemberRow.tsx'
import styles from './page.module.css'

const SAVES = ' · changes save as you go'

interface EditingBarProps {
  member: RosterMember
  cal: MemberCalendar
  onCorrections(): void
  onDone(): void
}

/** Takes the focus when it appears. */
export function EditingBar({ member, cal, onCorrections, onDone }: EditingBarProps) {
  const bar = useRef<HTMLElement>(null)
  // Runs once for each mount, so a second start of editing gets the focus only if the caller
  // changes the key. The section's negative tab index is what lets it be focused from code.
  useEffect(() => bar.current?.focus(), [])
  const name = isolate(member.displayName)
  const title = `Editing ${name}’s calendar`
  // Holds words for each state of the hours; ready has none, which leaves the status line in place
  // but empty.
  const status = { loading: `Loading ${name}’s hours…`, failed: `${name}’s hours didn’t load.`, ready: '' }

  return (
    <section ref={bar} className={styles.editing} aria-label={title} tabIndex={-1}>
      <MemberAvatar member={member} />
      <p className="cut grow" title={title + SAVES}>
        <b>{title}</b>
        {SAVES}
      </p>
      <StatusLine className="cut">{status[cal.state]}</StatusLine>
      {cal.state === 'failed' && (
        <Button type="button" className="small" onClick={cal.retry}>
          Try again
        </Button>
      )}
      <Button type="button" variant="ghost" className="small" onClick={onCorrections}>
        Corrections
      </Button>
      <Button type="button" variant="ghost" className="small" onClick={onDone}>
        Done
      </Button>
    </section>
  )
}
