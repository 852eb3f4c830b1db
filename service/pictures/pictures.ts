// The pictures of people, bots and communities: a request, one upload, a commit.
import { PERM } from '../../shared/permissions.ts'
import { accountOf } from '../accounts/accounts.ts'
import { bots } from '../bots/records.ts'
import { type Actor, needing } from '../communities/actors.ts'
import { audit } from '../communities/audit.ts'
import { changeCommunity } from '../communities/changes.ts'
import { communities, installsOf } from '../communities/records.ts'
import { id, optional } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { changeLooks } from '../friends/profile.ts'
import { byteCount, mime } from '../media/checks.ts'
import { updateRow } from '../store/table.ts'
import { commitPicture, grantPicture, PICTURE_ROUTES, removePicture, type Subject } from './uploads.ts'

const REQUEST = { size: byteCount, mime, requestId: optional(id) }

/**
 * Without an address this clears the picture. The old bytes go first, while the account still
 * holds the address that leads to them; after changeLooks they could no longer be found.
 */
function setAvatar(ctx: Context, caller: Caller, avatarUrl?: string) {
  removePicture(ctx, accountOf(ctx, caller.userId).avatarUrl)
  changeLooks(ctx, caller, { avatarUrl })
}

function setBotAvatar(ctx: Context, { userId: botId }: Caller, avatarUrl?: string) {
  removePicture(ctx, bots(ctx).get(botId)?.avatarUrl)
  // Nested, so that every community compares its views from before the one change.
  const change = installsOf(ctx, botId).reduce<() => void>(
    (work, { communityId }) =>
      () =>
        changeCommunity(ctx, communityId, work),
    () => updateRow(bots(ctx), botId, { avatarUrl }),
  )
  // Nothing has run until here. With installs in A and then B, the calls nest as B around A around
  // the row update; with none, just the row is updated.
  change()
}

/**
 * People and bots get the same three frames; the folder and the setter are what differs.
 */
function avatarFrames(folder: Subject['folder'], set: typeof setAvatar) {
  const subjectOf = ({ userId, sessionId }: Caller) => ({ folder, ownerId: userId, sessionId })
  return [
    on('avatar-upload-request', REQUEST, (ctx, caller, request) => {
      const grant = grantPicture(ctx, subjectOf(caller), request)
      // A refused picture gets no answer here, whereas a refused icon request returns 'badValue'.
      if (grant) caller.send({ type: 'avatar-upload-grant', requestId: request.requestId, ...grant })
    }),
    on('avatar-commit', {}, (ctx, caller) => {
      const url = commitPicture(ctx, subjectOf(caller))
      // Without a finished upload there is no url, and passing that on would clear the present
      // picture.
      if (url) set(ctx, caller, url)
    }),
    on('avatar-clear', {}, (ctx, caller) => set(ctx, caller)),
  ]
}

/**
 * The owner is the community, so one login can have uploads for several communities waiting
 * without mixing them up.
 */
const iconOf = ({ sessionId }: Caller, { community }: Actor): Subject => ({
  folder: 'community-icons',
  ownerId: community.id,
  sessionId,
})

function setIcon(ctx: Context, actor: Actor, iconUrl?: string): undefined {
  const { community } = actor
  // Clearing an icon that isn't there ends here, so it neither changes the community nor adds to
  // the audit.
  if (community.iconUrl === iconUrl) return
  removePicture(ctx, community.iconUrl)
  changeCommunity(ctx, community.id, () => updateRow(communities(ctx), community.id, { iconUrl }))
  audit(ctx, actor, 'community.icon', {})
}

/**
 * Upload and commit call needing inside their own handler, so that the caller's session id and the
 * actor are both at hand.
 */
const iconFrames = [
  on('community-icon-upload-request', { communityId: id, ...REQUEST }, (ctx, caller, frame) =>
    needing(PERM.MANAGE_COMMUNITY, (_, actor) => {
      const grant = grantPicture(ctx, iconOf(caller, actor), frame)
      if (!grant) return 'badValue'
      caller.send({
        type: 'community-icon-upload-grant',
        communityId: frame.communityId,
        requestId: frame.requestId,
        ...grant,
      })
    })(ctx, caller, frame),
  ),
  on('community-icon-commit', { communityId: id }, (ctx, caller, frame) =>
    needing(PERM.MANAGE_COMMUNITY, (_, actor) => {
      // The right is checked again for the commit, since it may have been lost after the grant.
      const url = commitPicture(ctx, iconOf(caller, actor))
      return url ? setIcon(ctx, actor, url) : undefined
    })(ctx, caller, frame),
  ),
  on(
    'community-icon-clear',
    { communityId: id },
    needing(PERM.MANAGE_COMMUNITY, (ctx, actor) => setIcon(ctx, actor)),
  ),
]

export const pictures: Domain = {
  features: { avatars: true },
  routes: PICTURE_ROUTES,
  frames: [...avatarFrames('avatars', setAvatar), ...iconFrames],
  forBots: { frames: avatarFrames('bot-avatars', setBotAvatar) },
}
