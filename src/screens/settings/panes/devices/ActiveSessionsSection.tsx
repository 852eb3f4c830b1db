/*
 * Lists the devices signed in to the account and lets the user sign out one of them, or all but
 * this one. The list comes from the caller; until it is there, a waiting note stands in its place
 * and turns into an offer to try again. Both ways of signing out end in one report function, which
 * fills the status line and, when nothing was sent, puts an error under the row that was used.
 * Nothing here takes a device off the list: it goes when the caller passes a list without it.
 */
import LogOut from 'lucide-react/icons/log-out'
import { type ReactNode, useEffect, useId, useState } from 'react'
import type { SessionRecord } from '../../../../../shared/frames/index.ts'
import { Button, StatusLine } from '../../../../ground/ui/controls/index.ts'
import { FocusKeeper } from '../../../../ground/ui/overlay/index.ts'
import { SettingsList, SettingsNote, SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import { ConnectedRow, type ConnectedRowProps } from './ConnectedRow.tsx'
import styles from './devices.module.css'
import { SessionRow } from './SessionRow.tsx'
import { otherDevices, SIGN_OUT_OTHERS_HINT, signOutOthersConfirm, sortSessions } from './session-words.ts'
import { TryAgain } from './TryAgain.tsx'

const LIST_WAIT_MS = 8000
const NO_LIST = 'Couldn’t load your devices. You may be offline, or this server may not support device management yet.'
const NOT_SENT = 'You’re offline, so nothing was signed out. Try again once you’re connected.'

type Row = 'one' | 'others'

export function ActiveSessionsSection({
  activeSessions,
  ...connected
}: Pick<PaneProps, 'activeSessions'> & ConnectedRowProps) {
  const { sessions, requestSessions, revokeSession, revokeOtherSessions } = activeSessions
  const [status, setStatus] = useState('')
  // The row whose latest request couldn't be sent. Both rows share this one value, so an attempt
  // in either row moves or clears the error of the other.
  const [unsent, setUnsent] = useState<Row>()
  // Undefined means that the list isn't known yet, while 0 means that there is no other device.
  // With three sessions, one of them current, this is 2.
  const others = sessions?.filter(({ current }) => !current).length

  // `sent` says only that the request went out, not that the device is signed out, hence the
  // wording “Signing out”.
  const report = (row: Row, who: string, sent: boolean) => {
    setStatus(sent ? `Signing out ${who}…` : NOT_SENT)
    setUnsent(sent ? undefined : row)
  }
  const signOut = ({ id, label }: SessionRecord) => report('one', label, revokeSession(id))
  const signOutOthers = () => report('others', otherDevices(others ?? 0), revokeOtherSessions())
  // It stays after a reconnect, since the device is still signed in.
  const failureOf = (row: Row) => (unsent === row ? <SettingsNote tone="error">{NOT_SENT}</SettingsNote> : undefined)

  return (
    <SettingsSection title="Active sessions" hint="Everywhere you’re signed in. Sign out anything you don’t recognise.">
      <StatusLine unseen>{status}</StatusLine>
      <SettingsRow
        id="devices.sessions"
        label="Your signed-in devices"
        hint={HINTS['devices.sessions']}
        wide
        control={
          <FocusKeeper>
            {sessions ? (
              <SessionList sessions={sessions} onSignOut={signOut} />
            ) : (
              <AwaitingList onRetry={requestSessions} />
            )}
          </FocusKeeper>
        }
        below={failureOf('one')}
      />
      <SignOutOthersRow others={others} below={failureOf('others')} onConfirmed={signOutOthers} />
      <ConnectedRow {...connected} />
    </SettingsSection>
  )
}

/**
 * Mounted only while there is no list. If the list comes in time, unmounting clears the timer.
 */
function AwaitingList({ onRetry }: { onRetry(): void }) {
  const [timedOut, setTimedOut] = useState(false)
  useEffect(() => {
    // Once the time is up no new timer is needed. A retry sets the flag back to false, which runs
    // this effect again and gives the new request a full wait of its own.
    if (timedOut) return
    const timer = setTimeout(() => setTimedOut(true), LIST_WAIT_MS)
    return () => clearTimeout(timer)
  }, [timedOut])

  const retry = () => {
    setTimedOut(false)
    onRetry()
  }
  return (
    <FocusKeeper live>
      {timedOut ? <TryAgain message={NO_LIST} onRetry={retry} /> : <SettingsNote>Loading your devices…</SettingsNote>}
    </FocusKeeper>
  )
}

function SessionList(props: { sessions: readonly SessionRecord[]; onSignOut(session: SessionRecord): void }) {
  // An empty list has been loaded, unlike an undefined one, for which AwaitingList is shown.
  if (props.sessions.length === 0) return <SettingsNote>No active sessions.</SettingsNote>
  return (
    <SettingsList label="Your signed-in devices">
      {sortSessions(props.sessions).map((session) => (
        <SessionRow key={session.id} session={session} onSignOut={() => props.onSignOut(session)} />
      ))}
    </SettingsList>
  )
}

interface SignOutOthersProps {
  /** Unknown until the list has come. */
  others: number | undefined
  below: ReactNode
  onConfirmed(): void
}

function SignOutOthersRow({ others, below, onConfirmed }: SignOutOthersProps) {
  const [confirming, setConfirming] = useState(false)
  // Withdraws the question when the last other device goes while it is open; otherwise it would be
  // open again as soon as another device signed in. React allows a component to set its own state
  // while drawing, and the condition is false on the next pass, so this doesn't loop.
  if (confirming && !others) setConfirming(false)
  const hintId = useId()
  // While confirming, the hint carries the question. The buttons point to it by id, so a screen
  // reader can read it when the focus lands on “Sign them out”.
  const hint = confirming && others ? signOutOthersConfirm(others, 'device') : SIGN_OUT_OTHERS_HINT

  const confirm = () => {
    setConfirming(false)
    onConfirmed()
  }

  return (
    <SettingsRow
      id="devices.sessions.revokeOthers"
      label="Sign out everywhere else"
      hint={others === 0 ? 'You’re not signed in anywhere else.' : hint}
      hintId={hintId}
      below={below}
      disabled={!others}
      control={
        <FocusKeeper>
          {confirming ? (
            <div className={styles.buttons}>
              <Button variant="danger" autoFocus aria-describedby={hintId} onClick={confirm}>
                Sign them out
              </Button>
              <Button variant="ghost" onClick={() => setConfirming(false)}>
                Cancel
              </Button>
            </div>
          ) : (
            <Button
              variant="ghost-danger"
              disabled={!others}
              aria-describedby={hintId}
              onClick={() => setConfirming(true)}
            >
              <LogOut className="icon s" aria-hidden /> Sign out others
            </Button>
          )}
        </FocusKeeper>
      }
    />
  )
}
