import { Fragment, useEffect } from 'react'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { useCommunitiesApi } from '../../domains/communities/index.ts'
import { focusIfDropped } from '../../ground/ui/overlay/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { AddBotModal, CreateCommunityModal, JoinCommunityModal } from '../../screens/community/index.ts'
import { SecretNudges } from '../../screens/secret/index.ts'
import { FirstRunModal } from './FirstRunModal.tsx'
import { ForwardOverlay } from './ForwardOverlay.tsx'
import { AddToGroupPicker, NewGroupPicker } from './GroupPickers.tsx'
import { SearchOverlay } from './SearchOverlay.tsx'
import type { Overlays } from './use-app-overlays.ts'

interface AppOverlaysProps {
  overlays: Overlays
  /** Null while signed out, and while the server demands an update. */
  self: UserRecord | null
  inCall: boolean
}

/** The dialogs that belong to no single screen. Each reads its domains only while it is open. */
export function AppOverlays({ overlays, self, inCall }: AppOverlaysProps) {
  if (!self) return null
  const { picker, addBot, joinInvite, openSettings, closePicker, closeAddBot, closeJoinInvite } = overlays
  return (
    <Fragment key={self.id}>
      <LazyIsland>
        <SecretNudges selfId={self.id} openSettings={openSettings} />
      </LazyIsland>
      {overlays.firstRunFor === self.id && !inCall && <Welcome overlays={overlays} self={self} />}
      {picker?.mode === 'create' && <NewGroupPicker seed={picker.seed} onClose={closePicker} />}
      {picker?.mode === 'add' && <AddToGroupPicker groupId={picker.groupId} selfId={self.id} onClose={closePicker} />}
      {picker?.mode === 'create-community' && <CreateCommunity overlays={overlays} />}
      <ForwardOverlay selfId={self.id} />
      {/* By their keys, a second link gets a fresh dialog. */}
      {addBot && (
        <LazyIsland key={`bot:${addBot.botId}`} onFail={closeAddBot}>
          <AddBotModal botId={addBot.botId} requestedPerms={addBot.perms} onClose={closeAddBot} />
        </LazyIsland>
      )}
      {joinInvite && (
        <LazyIsland key={`invite:${joinInvite.code}`} onFail={closeJoinInvite}>
          <JoinCommunityModal
            initialCode={joinInvite.code}
            onClose={closeJoinInvite}
            onJoined={() => {
              overlays.dismissFirstRun()
              // A link may have come while they were open. They would cover the new community.
              overlays.closeSettings()
              overlays.closeSearch()
            }}
          />
        </LazyIsland>
      )}
      <SearchOverlay overlays={overlays} selfId={self.id} />
    </Fragment>
  )
}

/** Its code is loaded with the page: arriving late, it would cover the invite link that brought the person here. */
function Welcome({ overlays, self }: { overlays: Overlays; self: UserRecord }) {
  const { dismissFirstRun, openSettings } = overlays
  // It opened by itself, so no button waits for the focus.
  useEffect(() => () => focusIfDropped(document.querySelector<HTMLElement>('main h1')), [])
  const showPhoneApp = () => {
    dismissFirstRun()
    openSettings({ tab: 'devices', id: 'mobile.download' })
  }
  return (
    <LazyIsland onFail={dismissFirstRun}>
      <FirstRunModal
        self={self}
        onCreateCommunity={overlays.openCreateCommunity}
        onJoinInvite={overlays.openJoinInvite}
        onGetPhoneApp={showPhoneApp}
        onClose={dismissFirstRun}
      />
    </LazyIsland>
  )
}

function CreateCommunity({ overlays: { closePicker, dismissFirstRun, openCreateGroup } }: { overlays: Overlays }) {
  const createCommunity = useCommunitiesApi((api) => api.createCommunity)
  return (
    <LazyIsland onFail={closePicker}>
      <CreateCommunityModal
        onCreate={(name, kind) => {
          createCommunity(name, kind)
          closePicker()
          dismissFirstRun()
        }}
        onCancel={closePicker}
        onStartGroup={openCreateGroup}
      />
    </LazyIsland>
  )
}
