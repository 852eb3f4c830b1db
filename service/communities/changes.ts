// The client never works out rights by itself, so everyone whose view a change touches is sent a whole new record.
import { hasPerm, PERM } from '../../shared/permissions.ts'
import { evictIfBarred } from '../calls/admission.ts'
import { lastTsOf } from '../chat/messages.ts'
import { deleteSide, joinSide } from '../chat/sides.ts'
import type { Context } from '../core/context.ts'
import { connectedIds, sendTo } from '../core/peers.ts'
import { watchEvents } from '../events/changes.ts'
import { type Access, everyoneIn, visibleChannels } from './access.ts'
import { seatIn } from './chat.ts'
import type { Channel } from './records.ts'
import { communityRecord } from './views.ts'
import { leaveVoice, sendVoiceStates } from './voice.ts'

interface View {
  access: Access
  channels: Channel[]
  /** Only of someone who is connected. */
  record?: ReturnType<typeof communityRecord>
}

function viewsOf(ctx: Context, communityId: string): Map<string, View> {
  const connected = connectedIds(ctx)
  const viewOf = (access: Access): View => ({
    access,
    channels: visibleChannels(ctx, access),
    record: connected.has(access.userId) ? communityRecord(ctx, access) : undefined,
  })
  return new Map(everyoneIn(ctx, communityId).map((access) => [access.userId, viewOf(access)]))
}

const channelsOnlyIn = (view: View, other?: View) =>
  view.channels.filter(({ id }) => !other?.channels.some((channel) => channel.id === id))

function loseChannels(ctx: Context, access: Access, lost: Channel[]) {
  for (const channel of lost) {
    deleteSide(ctx, seatIn(access, channel))
    loseCall(ctx, access, channel)
  }
}

function loseCall(ctx: Context, { userId }: Access, channel: Channel) {
  leaveVoice(ctx, userId, channel.id)
  evictIfBarred(ctx, userId, channel.roomId)
}

const joinableIn = ({ access, channels }: View) =>
  channels.filter((channel) => channel.kind === 'voice' && hasPerm(access.maskIn(channel), PERM.JOIN_CALL))

/** A channel can stay in sight while the right to join it is taken, or voice is switched off. */
function loseCalls(ctx: Context, before: View, after: View) {
  const keptIds = joinableIn(after).map(({ id }) => id)
  for (const channel of joinableIn(before)) if (!keptIds.includes(channel.id)) loseCall(ctx, before.access, channel)
}

/** What was written before someone could see a channel is there to read, but isn't unread. */
function gainChannels(ctx: Context, access: Access, gained: Channel[]) {
  if (access.isBot) return
  for (const channel of gained) if (lastTsOf(ctx, channel.id) > 0) joinSide(ctx, seatIn(access, channel))
  sendVoiceStates(ctx, gained, (frame) => sendTo(ctx, access.userId, frame))
}

/** Runs `work`, which changes the community's rows, and tells each member and bot what that meant for them. */
export function changeCommunity(ctx: Context, communityId: string, work: () => void): void {
  const before = viewsOf(ctx, communityId)
  const tellOfEvents = watchEvents(ctx, communityId)
  work()
  const after = viewsOf(ctx, communityId)
  for (const [userId, view] of before) {
    const now = after.get(userId)
    if (now) loseCalls(ctx, view, now)
    else sendTo(ctx, userId, { type: 'community-removed', communityId })
    loseChannels(ctx, view.access, channelsOnlyIn(view, now))
  }
  for (const [userId, view] of after) {
    const { record } = view
    const isNews = JSON.stringify(record) !== JSON.stringify(before.get(userId)?.record)
    if (record && isNews) sendTo(ctx, userId, { type: 'community-upsert', community: record })
    gainChannels(ctx, view.access, channelsOnlyIn(view, before.get(userId)))
  }
  tellOfEvents()
}
