/*
 * Holds the state of a dialog in which one role's override on a channel is edited at a time. The
 * masks in the store become `live`, `useEchoedDraft` keeps the draft over them, and the view gets
 * the draft, the list of changes and the actions. A save sends the draft and then waits for its
 * echo. `useLeaving` stands between the user and another role or the close button for as long as
 * the draft is dirty.
 */
import { useEffect, useState } from 'react'
import { canEditRole } from '../../../../shared/communities/authority.ts'
import { policyDeniedBits } from '../../../../shared/communities/features.ts'
import type { ChannelRecord, CommunityRecord, RoleRecord } from '../../../../shared/frames/index.ts'
import { PERM } from '../../../../shared/permissions.ts'
import { pick } from '../../../ground/state/source.ts'
import type { TriState } from '../../../ground/ui/rows/index.ts'
import { useCommunitiesApi } from '../context.ts'
import { useGrantScope } from '../use-rights.ts'
import { useOnline } from './echo-wait.ts'
import { useEchoedDraft } from './echoed-draft.ts'
import { CHANNEL_PERM_META, overrideOf, rebaseOverrideDraft, triStateOf, withTriState } from './overrides.ts'
import { byRank } from './role-order.ts'
import { useStateFor } from './use-state-for.ts'

/** Everything behind the dialog that edits a channel's overrides, one role at a time. */
export function useChannelOverrideEditor(
  community: CommunityRecord,
  channel: ChannelRecord,
  selfId: string,
  initialRoleId?: string,
) {
  const api = useCommunitiesApi(pick('setChannelOverride', 'requestChannelOverrides', 'expected'))
  const overrides = useCommunitiesApi(({ channelOverrides }) => channelOverrides[channel.id])
  const scope = useGrantScope(community, selfId)
  const online = useOnline()
  // Asked again after a reconnect: a save on top of old masks would undo what others changed meanwhile.
  useEffect(() => {
    if (online) api.requestChannelOverrides(community.id, channel.id)
  }, [api, online, community.id, channel.id])

  const roles = byRank(community.roles)
  const everyone = roles.find(({ managed }) => managed)
  // Without a usable `initialRoleId` the lowest role is opened, as `byRank` puts the highest
  // first. The whole record is kept and not just its id, so that a role deleted meanwhile can
  // still be shown.
  const [opened, open] = useState(() => roles.find(({ id }) => id === initialRoleId) ?? roles.at(-1))
  // Looked up again on each render, so it follows changes to the role and becomes undefined when
  // the role is deleted.
  const current = roles.find(({ id }) => id === opened?.id)
  // A channel without any overrides has an empty list, which counts as loaded. Only undefined
  // means that no answer has come, and editing is off until then.
  const loaded = overrides !== undefined
  const editable = current !== undefined && canEditRole(current, scope)
  const liveOf = (roleId: string | undefined) => overrideOf(overrides, roleId)

  // Arriving overrides change the key as well as another role does, since before that `live` is
  // only two empty masks.
  const key = `${channel.id} ${opened?.id} ${loaded}`
  const live = liveOf(opened?.id)
  const subject = {
    key,
    live,
    // Puts the live masks into a frame like the one a save leads to, and reads back from
    // `api.expected` what they should become. With no role opened there is nothing to ask about,
    // and the live masks stand.
    expected() {
      if (!opened) return live
      const ids = { communityId: community.id, channelId: channel.id, roleId: opened.id }
      const { allow, deny } = api.expected({ type: 'channel-set-override', ...ids, ...live })
      return { allow, deny }
    },
    editable: editable && loaded,
    rebase: rebaseOverrideDraft,
  }
  const { serverWillHave, edit, awaitEcho, ...echoed } = useEchoedDraft(subject)
  const { draft } = echoed
  // Compared with `serverWillHave` and not with `live`, and only over the rows on show. A
  // difference in a bit that has no row doesn't make the draft dirty.
  const changed = CHANNEL_PERM_META.filter(({ bit }) => triStateOf(draft, bit) !== triStateOf(serverWillHave, bit))
  const dirty = changed.length > 0

  return {
    ...echoed,
    ...useLeaving({ key, dirty, roles, shown: opened, open }),
    roles,
    everyone,
    /** Still there for a moment after it was deleted, when `gone` is set. */
    role: current ?? opened,
    gone: opened !== undefined && !current,
    selected: opened?.id,
    editable,
    loaded,
    grantable: scope.grantable,
    switchedOff: policyDeniedBits(community.disabledFeatures),
    everyoneOverride: everyone && liveOf(everyone.id),
    liveOf,
    changes: changed.map(({ label }) => label),
    selfLockoutRisk: !!current?.managed && triStateOf(draft, PERM.VIEW) === 'deny' && !scope.canGrantAll,
    // Works on the draft held at that moment, so two quick edits add up instead of the second
    // undoing the first.
    setBit: (bit: number, state: TriState) => edit((held) => withTriState(held, bit, state)),
    save() {
      // A deleted role has no `current`, so nothing is sent for it even while it is still on
      // screen.
      if (!current || !dirty) return
      // Both masks go out whole, not just the changed bits. That is why the draft has to rest on
      // fresh masks.
      api.setChannelOverride(community.id, channel.id, current.id, draft.allow, draft.deny)
      awaitEcho(draft)
    },
  }
}

export type ChannelOverrideEditorModel = ReturnType<typeof useChannelOverrideEditor>

interface Leavable {
  key: string
  dirty: boolean
  roles: readonly RoleRecord[]
  shown: RoleRecord | undefined
  open(role: RoleRecord): void
}

/**
 * One question at a time: asking to switch replaces a held close, and the other way round there is
 * never a second one beside it.
 */
type Held = { for: 'switch'; roleId: string } | { for: 'close' } | null

/** Holds a switch to another role, or a close, while there are unsaved changes. */
function useLeaving({ key, dirty, roles, shown, open }: Leavable) {
  // `dirty` is part of the key, so a held question goes away once the changes are saved or undone.
  const [held, hold] = useStateFor<Held>(`${key} ${dirty}`, null)
  // Looked up in the current roles. If the role waited for is deleted, there is no pending switch
  // left to offer.
  const pendingRole = held?.for === 'switch' ? roles.find(({ id }) => id === held.roleId) : undefined
  const closeHeld = held?.for === 'close'

  return {
    pendingSwitch: pendingRole?.id ?? null,
    closeHeld,
    keepEditing: () => hold(null),
    // Throws nothing away itself: opening the other role changes the key that the draft belongs
    // to.
    discardAndOpen: () => pendingRole && open(pendingRole),
    select(roleId: string) {
      const role = roles.find(({ id }) => id === roleId)
      // The role already on show, or one that no longer exists, is ignored, and a question that is
      // showing stays.
      if (!role || roleId === shown?.id) return
      if (dirty) hold({ for: 'switch', roleId })
      else open(role)
    },
    /** Asked while a question is showing, it only takes the question back. */
    requestClose(close: () => void) {
      // A switch whose role has been deleted no longer counts as a showing question, so the close
      // is then held as usual.
      if (dirty) hold(pendingRole || closeHeld ? null : { for: 'close' })
      else close()
    },
  }
}
