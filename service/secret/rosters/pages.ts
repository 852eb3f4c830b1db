// Serves a chain, page by page. A client marks an account for good when a page contradicts an earlier one.
import type { ServerFrameOf } from '../../../shared/frames/index.ts'
import { SECRET_CHAIN_PAGE, SECRET_LINKS_MAX } from '../../../shared/secret/limits.ts'
import type { ChainLink, PinAsk } from '../../../shared/secret/pins/types.ts'
import { id, optional } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import { areFriends } from '../../friends/relations.ts'
import { count } from '../checks.ts'
import { type Chain, identityOf, rosterAt } from '../identities.ts'
import { secretChatsOn } from '../switches.ts'

/** For each chain, the link that led into it. */
const linksInto = (chains: readonly Chain[]): (ChainLink | undefined)[] =>
  chains.map(({ aikPub, link }, at) => {
    // The first chain has no predecessor, so its slot stays undefined, as does that of a chain
    // stored without a link. The positions still match those of `chains`.
    const previous = chains[at - 1]
    return previous && link ? { fromAikPub: previous.aikPub, toAikPub: aikPub, link } : undefined
  })

/** A chain that the account never had is answered with the current one, from its start. */
function pageOf(ctx: Context, userId: string, ask: PinAsk): ServerFrameOf<'secret-roster'> {
  // An account without an identity falls through to an empty page here, not to a refusal.
  const { head, chains = [] } = identityOf(ctx, userId) ?? {}
  const asked = chains.find(({ aikPub }) => aikPub === ask.aikPub)
  const chain = asked ?? chains.at(-1)
  if (!head || !chain) return { type: 'secret-roster', userId, entries: [], more: false }

  // `sinceEpoch` counts within the chain that was asked for. When another chain is served instead,
  // it means nothing, so the page starts at epoch 1.
  const since = asked ? (ask.sinceEpoch ?? 0) : 0
  // With `sinceEpoch` 5 the page begins at epoch 6. Epochs past the end of the chain find no
  // roster and drop out below.
  const epochs = Array.from({ length: SECRET_CHAIN_PAGE }, (_, index) => since + 1 + index)
  // With chains A, B, C and B asked for, the slice holds A→B and B→C: the first is `inbound`, the
  // rest lead onward to the current chain. For C nothing is left over, which marks it as current.
  const [inbound, ...onward] = linksInto(chains).slice(chains.indexOf(chain))
  const isCurrent = onward.length === 0
  // `links` is all or nothing: one gap on the way to the current chain, or more than
  // `SECRET_LINKS_MAX` steps, empties it, so a client never gets a path with a hole.
  return {
    type: 'secret-roster',
    userId,
    current: { aikPub: head.aikPub, epoch: head.epoch, hash: head.hash },
    entries: epochs.flatMap((epoch) => rosterAt(ctx, userId, chain.aikPub, epoch) ?? []),
    more: since + SECRET_CHAIN_PAGE < chain.length,
    chainAikPub: isCurrent ? undefined : chain.aikPub,
    link: isCurrent && inbound ? { fromAikPub: inbound.fromAikPub, sig: inbound.link } : undefined,
    links: onward.every(Boolean) && onward.length <= SECRET_LINKS_MAX ? onward : [],
    inbound,
  }
}

export const PAGE_FRAMES = [
  on('secret-roster-req', { userId: id, aikPub: optional(id), sinceEpoch: optional(count) }, (ctx, caller, frame) => {
    const { userId } = frame
    const refuse = (reason: string) => caller.send({ type: 'secret-roster-refused', userId, reason })
    if (!secretChatsOn(ctx)) return refuse('disabled')
    // An account may always read its own chain; that of another account needs friendship.
    if (userId !== caller.userId && !areFriends(ctx, caller.userId, userId)) return refuse('not-friends')
    caller.send(pageOf(ctx, userId, frame))
  }),
]
