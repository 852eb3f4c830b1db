import LogOut from 'lucide-react/icons/log-out'
import { useEffect, useId, useState } from 'react'
import type { SessionRecord } from '../../../../../shared/frames/index.ts'
import { Button, StatusLine } from '../../../../ground/ui/controls/index.ts'
import { SettingsList, SettingsNote, SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import { ConnectedRow, type ConnectedRowProps } from './ConnectedRow.tsx'
import styles from './devices.module.css'
import { FocusKeeper } from './FocusKeeper.tsx'
import { SessionRow } from './SessionRow.tsx'
import { otherDevices, SIGN_OUT_OTHERS_HINT, signOutOthersConfirm, sortSessions } from './session-words.ts'
import { TryAgain } from './TryAgain.tsx'

const LIST_WAIT_MS = 8000
const NO_LIST = 'Couldn’t load your devices. You may be offline, or this server may not support device management yet.'

export function ActiveSessionsSection({
  activeSessions,
  ...connected
}: Pick<PaneProps, 'activeSessions'> & ConnectedRowProps) {
  const { sessions, requestSessions, revokeSession, revokeOtherSessions } = activeSessions
  const [status, setStatus] = useState('')
  const others = sessions?.filter(({ current }) => !current).length ?? 0

  const signOut = ({ id, label }: SessionRecord) => {
    setStatus(`Signing out ${label}…`)
    revokeSession(id)
  }
  const signOutOthers = () => {
    setStatus(`Signing out ${otherDevices(others)}…`)
    revokeOtherSessions()
  }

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
      />
      <SignOutOthersRow others={others} onConfirmed={signOutOthers} />
      <ConnectedRow {...connected} />
    </SettingsSection>
  )
}

function AwaitingList({ onRetry }: { onRetry(): void }) {
  const [timedOut, setTimedOut] = useState(false)
  useEffect(() => {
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
  if (props.sessions.length === 0) return <SettingsNote>No active sessions.</SettingsNote>
  return (
    <SettingsList label="Your signed-in devices">
      {sortSessions(props.sessions).map((session) => (
        <SessionRow key={session.id} session={session} onSignOut={() => props.onSignOut(session)} />
      ))}
    </SettingsList>
  )
}

function SignOutOthersRow({ others, onConfirmed }: { others: number; onConfirmed(): void }) {
  const [confirming, setConfirming] = useState(false)
  if (confirming && others === 0) setConfirming(false)
  const hintId = useId()
  const hint = confirming ? signOutOthersConfirm(others, 'device') : SIGN_OUT_OTHERS_HINT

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
      disabled={others === 0}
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
              disabled={others === 0}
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
