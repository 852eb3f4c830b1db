import MicOff from 'lucide-react/icons/mic-off'
import { type CallEngine, type CallState, callStageProps, callUnreadCount } from '../domains/calls/index.ts'
import { useDmsApi } from '../domains/dms/index.ts'
import { useGroupsApi } from '../domains/groups/index.ts'
import { useSelected } from '../ground/state/source.ts'
import { useStore } from '../ground/state/store.ts'
import { Banner, classNames } from '../ground/ui/controls/index.ts'
import { LazyIsland } from '../ground/ui/panes/index.ts'
import { CallScreen } from '../screens/call/index.ts'
import { DmThreadHost, GroupThreadHost } from '../screens/chats/index.ts'
import styles from './CallArea.module.css'
import { ControlBanner } from './shell/RemoteControl.tsx'
import { useControlLabels } from './use-call-wiring.ts'
import type { Root } from './use-root.ts'

/** Stays mounted while the call is minimised, so that its media keeps flowing. */
export function CallArea({ root }: { root: Root }) {
  const engine = useStore(root.session.engine)
  const connStatus = useSelected(root.session.state, (call) => call.connStatus)
  const minimized = !root.nav.showingCall
  return (
    <div className={classNames(styles.area, minimized && 'minimized')} inert={minimized}>
      {engine && !minimized && <ControlNotice root={root} engine={engine} />}
      {engine && <MediaNotice engine={engine} />}
      <SignalingBanner status={connStatus} serverUrl={root.server.serverApi.value} />
      {engine && <Stage root={root} engine={engine} />}
    </div>
  )
}

interface EngineProps {
  root: Root
  engine: CallEngine
}

export function ControlNotice({ root, engine }: EngineProps) {
  const { control } = engine
  const names = useControlLabels(engine, root.people)
  const paused = useSelected(control.state, (roles) => roles.controlPausedByHost)
  return (
    <ControlBanner
      controlledByName={names.controlledBy}
      // Nothing goes to the other computer, and Escape means something else, while the call is minimised.
      controllingName={root.nav.showingCall ? names.controlling : null}
      paused={paused}
      onStop={control.stopBeingControlled}
      onRelease={control.stopControlling}
    />
  )
}

function MediaNotice({ engine }: Pick<EngineProps, 'engine'>) {
  const notice = useSelected(engine.media.state, (media) => media.notice)
  if (!notice) return null
  return (
    <div className="banner warn" role="alert">
      <MicOff className="icon" aria-hidden />
      <span className="text">{notice}</span>
    </div>
  )
}

function Stage({ root, engine }: EngineProps) {
  const { session, call, nav, calledWith, bound, people } = root
  const unread = useDmsApi((api) => api.unread)
  const groupUnread = useGroupsApi((api) => api.groupUnread)
  const roomUnread = useSelected(engine.room.chat, (chat) => chat.unread)
  const minimized = !nav.showingCall
  return (
    <LazyIsland onFail={session.leave}>
      <CallScreen
        {...callStageProps(calledWith, call.callingOut)}
        session={session}
        engine={engine}
        people={people}
        thread={!minimized && (bound.friend || bound.group) && <CallThread root={root} />}
        unread={callUnreadCount(bound, { unread, groupUnread }, roomUnread)}
        minimized={minimized}
        onReturn={nav.foregroundCall}
        onLeave={root.leaveCall}
      />
    </LazyIsland>
  )
}

function SignalingBanner({ status, serverUrl }: { status: CallState['connStatus']; serverUrl: string }) {
  if (status === 'connected') return null
  if (status === 'connecting') return <Banner tone="warn">Connecting to signaling server ({serverUrl})…</Banner>
  return <Banner tone="error">Can't reach signaling server at {serverUrl}. Is it running and reachable?</Banner>
}

function CallThread({ root: { self, bound, transfers } }: { root: Root }) {
  const { friend, group } = bound
  if (!self) return null
  const getFiles = transfers.makeDmFiles
  if (friend)
    return <DmThreadHost key={friend.userId} compact friend={friend} self={self} selfId={self.id} getFiles={getFiles} />
  return group && <GroupThreadHost key={group.id} compact group={group} selfId={self.id} />
}
