/*
 * Puts the devices pane together: the active sessions, the two steps that bring a phone in, and a
 * note on keeping the code private. It asks for the session list while it is mounted, runs the app
 * lookup and the device link through their hooks, and hands the results down.
 */
import { useEffect } from 'react'
import { SettingsNote, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import type { PaneProps } from '../../page.ts'
import { ActiveSessionsSection } from './ActiveSessionsSection.tsx'
import { LinkStep } from './LinkStep.tsx'
import { MobileAppStep } from './MobileAppStep.tsx'
import { useMobileAppInfo } from './mobile-app.ts'
import { useDeviceLink } from './use-device-link.ts'

type DevicesProps = Pick<
  PaneProps,
  'deviceLink' | 'activeSessions' | 'mobile' | 'ai' | 'secret' | 'suspended' | 'onOpenPane'
>

export function DevicesSettingsSection({
  deviceLink,
  activeSessions,
  mobile,
  ai,
  secret,
  suspended,
  onOpenPane,
}: DevicesProps) {
  const { requestSessions, releaseSessions } = activeSessions
  const app = useMobileAppInfo(mobile)
  // The secret-chat actions go to the link only with a certified vault. In any other state, or
  // without secret chats, the link gets null.
  const secretLink = secret?.state.vault?.kind === 'certified' ? secret.actions : null
  // There may be a run that has nothing to do with this code. The link step below gets it only if
  // this device is the approver and the run has a link.
  const run = secret?.state.run
  const link = useDeviceLink(deviceLink.serverUrl, suspended, secretLink, requestSessions)

  useEffect(() => {
    requestSessions()
    return releaseSessions
  }, [requestSessions, releaseSessions])

  return (
    <>
      <ActiveSessionsSection activeSessions={activeSessions} aiConnected={ai !== null} onOpenPane={onOpenPane} />
      <SettingsSection
        title="Your phone"
        hint="Two steps: install the Android app, then sign it in with a code from this computer."
      >
        <MobileAppStep {...app} />
        <LinkStep
          serverUrl={deviceLink.serverUrl}
          approval={run?.role === 'approver' && run.link ? run : null}
          {...link}
        />
      </SettingsSection>
      <SettingsSection title="Keeping your account safe">
        <SettingsNote>
          Only scan this code with your own phone. Anyone who scans it while it’s on screen can sign in to this account
          — that’s why each code lasts about a minute and works only once. Don’t have the app yet? Step 1 above has it.
        </SettingsNote>
      </SettingsSection>
    </>
  )
}
