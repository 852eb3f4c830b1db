import MicOff from 'lucide-react/icons/mic-off'
import { type CallSession, callStageProps, callUnreadCount, controlLabels } from '../domains/calls/index.ts'
import { useDmsApi } from '../domains/dms/index.ts'
import { useGroupsApi } from '../domains/groups/index.ts'
import { useSelected } from '../ground/state/source.ts'
import { Banner, classNames } from '../ground/ui/controls/index.ts'
import { LazyIsland } from '../ground/ui/panes/index.ts'
import { CallScreen } from '../screens/call/index.ts'
import { DmThreadHost, GroupThreadHost } from '../screens/chats/index.ts'
import styles from './CallArea.module.css'
import { ControlBanner } from './shell/RemoteControl.tsx'
import type { Root } from './use-root.ts'

/** Stays mounted while the call is minimised, so that its media keeps flowing. */
export function CallArea({ root, session }: { root: Root; session: CallSession }) {
  const { call, nav, bound, people } = root
  const { remoteControl, mediaNotice } = session
  const names = useSelected(people, (known) => controlLabels(remoteControl, session.participants, known))
  const unread = useDmsApi((api) => api.unread)
  const groupUnread = useGroupsApi((api) => api.groupUnread)
  const minimized = !nav.showingCall

  return (
    <div className={classNames(styles.area, minimized && 'minimized')} inert={minimized}>
      <ControlBanner
        controlledByName={names.controlledBy}
        controllingName={names.controlling}
        paused={remoteControl.controlPausedByHost}
        onStop={remoteControl.stopBeingControlled}
        onRelease={remoteControl.stopControlling}
      />
      {mediaNotice && (
        <div className="banner warn" role="alert">
          <MicOff className="icon" aria-hidden />
          <span className="text">{mediaNotice}</span>
        </div>
      )}
      <SignalingBanner status={session.connStatus} serverUrl={root.server.serverApi.value} />
      {CallScreen && (
        <LazyIsland onFail={session.leave}>
          <CallScreen
            {...callStageProps(bound, call.callingOut)}
            session={session}
            call={call}
            people={people}
            thread={!minimized && <CallThread root={root} />}
            unread={callUnreadCount(bound, { unread, groupUnread }, session.chatUnread)}
            minimized={minimized}
            onReturn={nav.foregroundCall}
            onLeave={root.leaveCall}
          />
        </LazyIsland>
      )}
    </div>
  )
}

function SignalingBanner({ status, serverUrl }: { status: CallSession['connStatus']; serverUrl: string }) {
  if (status === 'connected') return null
  if (status === 'connecting') return <Banner tone="warn">Connecting to signaling server ({serverUrl})…</Banner>
  return <Banner tone="error">Can't reach signaling server at {serverUrl}. Is it running and reachable?</Banner>
}

function CallThread({ root: { self, bound, transfers } }: { root: Root }) {
  const { friend, group } = bound
  if (!self) return null
  const getFiles = transfers?.makeDmFiles
  if (friend)
    return <DmThreadHost key={friend.userId} compact friend={friend} self={self} selfId={self.id} getFiles={getFiles} />
  return group && <GroupThreadHost key={group.id} compact group={group} selfId={self.id} />
}
