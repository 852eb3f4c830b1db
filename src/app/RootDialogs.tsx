import type { UserRecord } from '../../shared/frames/index.ts'
import { controlLabels } from '../domains/calls/index.ts'
import { useSelected } from '../ground/state/source.ts'
import { LazyIsland } from '../ground/ui/panes/index.ts'
import { IncomingCallModal } from '../screens/call/index.ts'
import { SettingsHost, WhatsNewModal } from '../screens/settings/index.ts'
import { AppOverlays } from './dialogs/AppOverlays.tsx'
import { ControlRequestModal } from './shell/RemoteControl.tsx'
import type { Root } from './use-root.ts'

/** The dialogs that can cover any screen. A later one is drawn above an earlier one. */
export function RootDialogs({ root }: { root: Root }) {
  const { liveSelf, overlays, nav } = root
  return (
    <>
      {liveSelf && !nav.inCall && <IncomingCall root={root} />}
      <AppOverlays overlays={overlays} self={liveSelf} inCall={nav.inCall} />
      {liveSelf && overlays.settingsOpen && <Settings root={root} self={liveSelf} />}
      <WhatsNew root={root} />
      <ControlRequest root={root} />
    </>
  )
}

function IncomingCall({ root: { incomingCall, session } }: { root: Root }) {
  if (!incomingCall || !session || !IncomingCallModal) return null
  const { from, kind } = incomingCall
  return <IncomingCallModal from={from} kind={kind} onAccept={session.acceptCall} onDecline={session.declineIncoming} />
}

function Settings({ root, self }: { root: Root; self: UserRecord }) {
  const { server, overlays, transfers } = root
  return (
    <LazyIsland onFail={overlays.closeSettings}>
      <SettingsHost
        self={self}
        overlays={overlays}
        prefs={root.notifyPrefs}
        behavior={root.appBehavior}
        theme={root.theme}
        chat={root.chatAppearance}
        keybinds={root.keybinds}
        voice={root.session?.settingsVoice}
        whatsNew={root.whatsNew}
        presencePrefs={root.presencePrefs}
        callPrefs={root.callPrefs}
        diagnostics={root.diagnostics}
        mediaPrefs={root.mediaPrefs}
        serverUrl={server.serverApi.value}
        inviteBase={server.inviteBase}
        serverApi={server.serverApi}
        uploadAvatar={transfers?.uploadAvatar}
        clearAvatar={transfers?.clearAvatar}
      />
    </LazyIsland>
  )
}

function WhatsNew({ root: { whatsNew } }: { root: Root }) {
  if (!whatsNew.open) return null
  return (
    <LazyIsland onFail={whatsNew.close}>
      <WhatsNewModal
        entries={whatsNew.entries}
        highlightSince={whatsNew.highlightSince}
        autoShow={whatsNew.autoShow}
        onSetAutoShow={whatsNew.setAutoShow}
        onClose={whatsNew.close}
      />
    </LazyIsland>
  )
}

function ControlRequest({ root: { session, people } }: { root: Root }) {
  const incoming = useSelected(
    people,
    (known) => session && controlLabels(session.remoteControl, session.participants, known).incoming,
  )
  if (!session || incoming === null) return null
  const { remoteControl } = session
  return <ControlRequestModal name={incoming} onGrant={remoteControl.grant} onDeny={remoteControl.deny} />
}
