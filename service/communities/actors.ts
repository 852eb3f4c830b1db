// Every frame about a community passes through here: who sends it, and whether they may.
import { type GrantScope, grantScopeOf } from '../../shared/communities/authority.ts'
import { cleanDisplayName } from '../../shared/display-name.ts'
import type { ClientFrame, ClientFrameOf } from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import type { Caller } from '../core/peers.ts'
import { type Access, accessOf, holdsAny, sees } from './access.ts'
import { type Channel, channels, type Role, roles, rolesOf } from './records.ts'
import { REFUSALS, type Refusal, refuse } from './refusals.ts'

export interface Actor extends Access {
  scope: GrantScope
  /** To the asking connection alone. */
  reply: Caller['send']
}

/** A frame's fields besides its type and its community. */
export type Asked<Type extends ClientFrame['type']> = Omit<ClientFrameOf<Type>, 'type' | 'communityId'>

/** Checks everything before it changes anything. Returns nothing when it was done. */
export type Action<Fields> = (ctx: Context, actor: Actor, asked: Fields) => Refusal | undefined

export function actorOf(ctx: Context, access: Access, reply: Caller['send']): Actor {
  const { community, mask, authority } = access
  const ladder = { ownerId: community.ownerId, roles: rolesOf(ctx, community.id) }
  return { ...access, reply, scope: grantScopeOf(ladder, access, { community: mask, authority }) }
}

/** Who may send a frame: any member, the owner alone, or whoever holds one of these bits. */
type Needed = 'member' | 'owner' | number

function lackOf(actor: Actor, needed: Needed): Refusal | undefined {
  if (needed === 'member') return undefined
  if (needed === 'owner') return actor.scope.isOwner ? undefined : 'notOwner'
  return holdsAny(actor, needed) ? undefined : 'noRight'
}

/** The handler of a frame that names a community. */
export const needing =
  <Fields>(needed: Needed, action: Action<Fields>) =>
  (ctx: Context, caller: Caller, frame: Fields & { communityId: string }): void => {
    const access = accessOf(ctx, frame.communityId, caller.userId)
    const actor = access && actorOf(ctx, access, caller.send)
    const refusal = actor ? (lackOf(actor, needed) ?? action(ctx, actor, frame)) : 'outsider'
    if (refusal) refuse(caller, frame, REFUSALS[refusal])
  }

/** Undefined for a channel of another community, and for one that is hidden from the actor. */
export function channelFor(ctx: Context, actor: Access, channelId: string): Channel | undefined {
  const channel = channels(ctx).get(channelId)
  return channel && sees(actor, channel) ? channel : undefined
}

/** Undefined for a role of another community. */
export function roleFor(ctx: Context, { community }: Access, roleId: string): Role | undefined {
  const role = roles(ctx).get(roleId)
  return role?.communityId === community.id ? role : undefined
}

export const mayGrant = ({ scope }: Actor, bits: number): boolean => (bits & ~scope.grantable) === 0

/** The name as it is stored; undefined when it is blank or too long. */
export function nameOf(typed: string, maxLen: number): string | undefined {
  const name = cleanDisplayName(typed)
  return name !== '' && name.length <= maxLen ? name : undefined
}
