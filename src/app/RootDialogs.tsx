import { useEffect } from 'react'
import type { UserRecord } from '../../shared/frames/index.ts'
import type { CallEngine } from '../domains/calls/index.ts'
import { useStore } from '../ground/state/store.ts'
import { LazyIsland } from '../ground/ui/panes/index.ts'
import { SecretChatsSettingsSection } from '../screens/secret/index.ts'
import { SettingsHost, WhatsNewModal } from '../screens/settings/index.ts'
import { IncomingCallModal } from '../widgets/calls/index.ts'
import { AppOverlays } from './dialogs/AppOverlays.tsx'
import { ControlRequestModal } from './shell/RemoteControl.tsx'
import { useControlLabels } from './use-call-wiring.ts'
import type { Root } from './use-root.ts'

/** The dialogs that can cover any screen. A later one is drawn above an earlier one. */
export function RootDialogs({ root }: { root: Root }) {
  const { liveSelf, overlays, nav } = root
  const engine = useStore(root.session.engine)
  return (
    <>
      {liveSelf && !nav.inCall && <IncomingCall root={root} />}
      <AppOverlays overlays={overlays} self={liveSelf} inCall={nav.inCall} />
      {liveSelf && overlays.settingsOpen && <Settings root={root} self={liveSelf} />}
      <WhatsNew root={root} />
      {engine && <ControlRequest root={root} engine={engine} />}
    </>
  )
}

function IncomingCall({ root: { incomingCall, session } }: { root: Root }) {
  if (!incomingCall) return null
  const { from, kind } = incomingCall
  return (
    <IncomingCallModal
      key={from.userId}
      from={from}
      kind={kind}
      onAccept={() => session.acceptCall(false)}
      onAcceptVideo={() => session.acceptCall(true)}
      onDecline={session.declineIncoming}
    />
  )
}

function Settings({ root, self }: { root: Root; self: UserRecord }) {
  const { server, overlays, transfers, session } = root
  const engine = useStore(session.engine)
  useEffect(() => void session.preload(), [session])
  return (
    <LazyIsland onFail={overlays.closeSettings}>
      <SettingsHost
        self={self}
        overlays={overlays}
        SecretPane={SecretChatsSettingsSection}
        prefs={root.notifyPrefs}
        behavior={root.appBehavior}
        theme={root.theme}
        chat={root.chatAppearance}
        keybinds={root.keybinds}
        voice={engine?.media.voice}
        whatsNew={root.whatsNew}
        presencePrefs={root.presencePrefs}
        callPrefs={root.callPrefs}
        diagnostics={root.diagnostics}
        mediaPrefs={root.mediaPrefs}
        serverUrl={server.serverApi.value}
        inviteBase={server.inviteBase}
        serverApi={server.serverApi}
        uploadAvatar={transfers.uploadAvatar}
        clearAvatar={transfers.clearAvatar}
      />
    </LazyIsland>
  )
}

function WhatsNew({ root: { whatsNew, nav } }: { root: Root }) {
  // A call goes on after the restart for an update, and the news would cover it.
  const waits = whatsNew.unasked && nav.showingCall
  if (!whatsNew.open || waits) return null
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

function ControlRequest({ engine, root }: { engine: CallEngine; root: Root }) {
  const { incoming } = useControlLabels(engine, root.people)
  if (incoming === null) return null
  return <ControlRequestModal name={incoming} onGrant={engine.control.grant} onDeny={engine.control.deny} />
}
