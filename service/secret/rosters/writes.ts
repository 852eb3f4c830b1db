// The four writes of a roster. Each head gets one successor: whoever comes second is told "stale".
import type { ClientFrameOf, SecretRefusal, SecretWriteOp } from '../../../shared/frames/index.ts'
import { orNull } from '../../../shared/secret/error.ts'
import { verifyRestoreAuth } from '../../../shared/secret/recovery/keys.ts'
import { sameRecovery } from '../../../shared/secret/roster/chain.ts'
import { openAnyRoster } from '../../../shared/secret/roster/signed.ts'
import { type OpenedRoster, type RosterDevice, VIA } from '../../../shared/secret/roster/types.ts'
import { optional, text } from '../../core/check.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import type { Caller } from '../../core/peers.ts'
import { ids, ROSTER_WRITE, rosterKeys } from '../checks.ts'
import { acceptClaim } from '../claims.ts'
import { claimOf, signedClaim } from '../devices.ts'
import { asHead, deviceIn, devicesOnlyIn, type Head, type Identity, identityOf, rosterAt } from '../identities.ts'
import type { Notice } from '../notices.ts'
import { secretChatsOn, secretV2On } from '../switches.ts'
import {
  blobFits,
  carriesOn,
  hasNewKeys,
  isLinked,
  isLinkedStart,
  isPlainStart,
  isRestoredStart,
  isSuccessor,
  keysFit,
} from './judge.ts'
import { type Landing, land } from './landing.ts'
import { holdReset } from './resets.ts'

/** The fields that were checked for this kind of write, and no other. */
type Fields = Pick<ClientFrameOf<'secret-recovery-restore'>, 'roster' | 'sig' | 'ref'> &
  Partial<
    Pick<ClientFrameOf<'secret-recovery-restore'>, 'claimSig' | 'recAuthSig' | 'link' | 'keys' | 'blob' | 'revokeSdIds'>
  >

/**
 * What each of the four writes gets to judge. `identity` is the state before the write, `next` the
 * head that would replace it.
 */
interface Write {
  ctx: Context
  caller: Caller
  fields: Fields
  identity: Identity | undefined
  opened: OpenedRoster
  next: Head
  /** The device of the new roster that signed `claimSig`. */
  claimant: RosterDevice | undefined
}

/**
 * A string is a refusal. An object without `landsAt` means that the roster has landed; with it,
 * that a reset is waiting and the head is unchanged.
 */
type Outcome = SecretRefusal | { landsAt?: number }

/**
 * True only if the new roster names the present head as its predecessor. Of two writes made from
 * the same head, the second fails here once the first has landed.
 */
const followsHead = ({ opened }: Write, { head }: Identity) => opened.roster.prevHash === head.hash

/**
 * Passes the checked fields on to `land`. A `link` in the fields isn't taken along by itself: a
 * write that starts a chain hands it over in `more`.
 */
function landAs({ ctx, caller, fields, next }: Write, sdId: string, notices: Notice[], more: Partial<Landing> = {}) {
  const { keys, blob, revokeSdIds } = fields
  land(ctx, { head: next, signed: fields, writer: { caller, sdId }, notices, keys, blob, revokeSdIds, ...more })
  return {}
}

/**
 * Recovery is reported by what the next head holds: one that differs but is still there reads as
 * "recovery-added", and only its absence as "recovery-removed".
 */
function changesBetween(before: Head, next: Head): Notice[] {
  const recovery: Notice = { kind: next.recovery ? 'recovery-added' : 'recovery-removed' }
  return [
    ...devicesOnlyIn(next, before).map(({ sdId, label }): Notice => ({ kind: 'device-added', sdId, label })),
    ...devicesOnlyIn(before, next).map(({ sdId }): Notice => ({ kind: 'device-removed', sdId })),
    ...(sameRecovery(before.recovery, next.recovery) ? [] : [recovery]),
  ]
}

/**
 * The first identity of an account. One of its own devices must have signed the claim, and that
 * device becomes the writer.
 */
function publishFirst(write: Write): Outcome {
  const { identity, opened, claimant } = write
  if (identity) return 'exists'
  if (!claimant || !isPlainStart(opened)) return 'invalid'
  return landAs(write, claimant.sdId, [{ kind: 'identity-created', label: claimant.label }])
}

/** A removed device still knows the AIK, so the signature on the roster is not enough. */
function publishSuccessor(write: Write): Outcome {
  const { caller, identity, opened, next } = write
  const sdId = claimOf(caller)
  if (!identity) return 'no-identity'
  if (!sdId) return 'not-claimed'
  // Checked before `isSuccessor`, so a client that merely lost the race hears "stale" and not
  // "invalid".
  if (!followsHead(write, identity)) return 'stale'
  if (!isSuccessor(identity, opened)) return 'invalid'
  return landAs(write, sdId, changesBetween(identity.head, next))
}

/**
 * Replaces the identity key, in one of three ways. A linked start that carries on from the head
 * lands at once, and so does a plain start that a listed device vouches for. A plain start without
 * that is held by `holdReset` for the delay.
 */
function reset(write: Write): Outcome {
  const { ctx, caller, fields, identity, opened, next, claimant } = write
  if (!identity) return 'no-identity'
  if (!claimant || !hasNewKeys(identity, next)) return 'invalid'
  // An id that was once removed can't return through a reset.
  if (identity.removedSdIds.includes(claimant.sdId)) return 'known-device'
  const { link } = fields
  // Either this connection has claimed a device, or the device that signed is in the old head.
  // Being listed is only half of vouching: the link from the old head to the new one must hold as
  // well.
  const isListed = Boolean(claimOf(caller) ?? deviceIn(identity.head, claimant.sdId))
  const isVouched = isListed && isLinked(identity.head, next, link)

  // A linked start has no way into the delay: whatever is missing is refused outright.
  if (isLinkedStart(opened)) {
    if (!isListed) return 'not-claimed'
    if (!followsHead(write, identity)) return 'stale'
    if (!isVouched || !carriesOn(identity, opened)) return 'invalid'
    return landAs(write, claimant.sdId, [{ kind: 'keys-changed' }], { link })
  }
  if (!isPlainStart(opened)) return 'invalid'
  // Not a refusal: this is the way back for someone who has no listed device left. The link is
  // dropped, as nobody listed stands behind it.
  if (!isVouched) return holdReset(ctx, caller, next, fields)
  return landAs(write, claimant.sdId, [{ kind: 'reset-landed', how: 'linked' }], { link })
}

/**
 * Adds one device on the strength of the recovery key, without a claimed device on the connection.
 * The new roster either continues the chain or, at epoch 1, starts another.
 */
function restore(write: Write): Outcome {
  const { caller, fields, identity, opened, next, claimant } = write
  if (!identity) return 'no-identity'
  if (!followsHead(write, identity)) return 'stale'
  const { head } = identity
  const { userId, sessionId, secretNonce = '' } = caller
  // The signature is checked against the user, the session, the connection's nonce and the new
  // head's hash, so it doesn't carry over to another login or another roster. Without recovery in
  // the head there is no key to check, and the write is "invalid".
  const holdsKey =
    head.recovery &&
    verifyRestoreAuth(fields.recAuthSig, head.recovery.recAuthPub, userId, sessionId, secretNonce, next.hash)
  if (!holdsKey || claimant?.via !== VIA.recovery) return 'invalid'
  // The device must be new to the account: neither listed now nor removed earlier.
  if (deviceIn(head, claimant.sdId) || identity.removedSdIds.includes(claimant.sdId)) return 'known-device'

  const isStart = next.epoch === 1
  const fits = isStart
    ? isRestoredStart(identity, opened) && hasNewKeys(identity, next) && isLinked(head, next, fields.link)
    : isSuccessor(identity, opened)
  // Exactly one device may be added. From A, B to A, B, C passes; to A, C, D counts two and fails.
  // The claimant is in the new roster and not in the old head, so it is that one device.
  if (!fits || devicesOnlyIn(next, head).length !== 1) return 'invalid'
  const { sdId, label } = claimant
  return landAs(write, sdId, [{ kind: 'restored', sdId, label }], { link: isStart ? fields.link : undefined })
}

/**
 * Keyed by the operation; `satisfies` makes the compiler demand an entry for every
 * `SecretWriteOp`.
 */
const WRITES = { publish: publishFirst, roster: publishSuccessor, reset, restore } satisfies Record<
  SecretWriteOp,
  unknown
>

/** The answer to the first try may have been lost. */
const hasLanded = ({ ctx, fields, identity, next }: Write) =>
  identity?.head.aikPub === next.aikPub && rosterAt(ctx, next.userId, next.aikPub, next.epoch)?.roster === fields.roster

/**
 * The path that all four writes share: open the roster, find the device that signed the claim,
 * check keys and blob, run the write, then accept the claim. The single writes can rely on the
 * first three.
 */
function outcomeOf(ctx: Context, caller: Caller, op: SecretWriteOp, fields: Fields): Outcome {
  if (!secretChatsOn(ctx)) return 'disabled'
  const opened = orNull(() => openAnyRoster(fields, caller.userId))
  if (!opened) return 'invalid'
  const identity = identityOf(ctx, caller.userId)
  // With v2 switched off, an account whose head is already version 2 may go on writing it; others
  // can't move to it.
  if (opened.version === 2 && identity?.head.version !== 2 && !secretV2On(ctx)) return 'disabled'
  const next = asHead(opened)
  const { claimSig } = fields
  // Searched among the devices of the new roster, since in a first identity or a restore the
  // signer is listed nowhere else yet. A "roster" write has no `claimSig` and so no claimant.
  const claimant = claimSig ? next.devices.find((device) => signedClaim(caller, device, claimSig)) : undefined
  const write = { ctx, caller, fields, identity, opened, next, claimant }
  const fits = keysFit(next, fields.keys) && blobFits(identity?.head, next, fields.blob)
  // The repeat is recognised before anything is judged. Otherwise a client that lost the first
  // answer would hear "exists" or "stale" because of its own success.
  const outcome = hasLanded(write) ? {} : fits ? WRITES[op](write) : 'invalid'

  const isHead = typeof outcome !== 'string' && outcome.landsAt === undefined
  // The identity is read again because the write may have replaced the head. A repeat of an old
  // write can succeed although its device has been removed since; then no claim is accepted.
  if (isHead && claimant && deviceIn(identityOf(ctx, caller.userId)?.head, claimant.sdId)) {
    acceptClaim(ctx, caller, claimant.sdId)
  }
  return outcome
}

/**
 * Sends exactly one result for each write, with the client's `ref`. `landsAt` goes along when a
 * reset was held.
 */
function answer(ctx: Context, caller: Caller, op: SecretWriteOp, fields: Fields) {
  const outcome = outcomeOf(ctx, caller, op, fields)
  const result = typeof outcome === 'string' ? { ok: false, refused: outcome } : { ok: true, ...outcome }
  caller.send({ type: 'secret-result', op, ref: fields.ref, ...result })
}

/**
 * For the writes that name their device by a signature. A plain "roster" write relies on the claim
 * that its connection already made.
 */
const CLAIMING = { ...ROSTER_WRITE, claimSig: text }
const CHAIN_START = { ...CLAIMING, link: optional(text), keys: rosterKeys, revokeSdIds: ids }

/**
 * Each handler passes on what its own check covered. A reset has no checked `blob`, so that field
 * is blanked before `blobFits` and `land` see it.
 */
export const WRITE_FRAMES = [
  on('secret-identity-publish', CLAIMING, (ctx, caller, { roster, sig, ref, claimSig }) =>
    answer(ctx, caller, 'publish', { roster, sig, ref, claimSig }),
  ),
  on(
    'secret-roster-publish',
    { ...ROSTER_WRITE, keys: rosterKeys, blob: optional(text) },
    (ctx, caller, { roster, sig, ref, keys, blob }) => answer(ctx, caller, 'roster', { roster, sig, ref, keys, blob }),
  ),
  on('secret-identity-reset', CHAIN_START, (ctx, caller, frame) =>
    answer(ctx, caller, 'reset', { ...frame, blob: undefined }),
  ),
  on('secret-recovery-restore', { ...CHAIN_START, recAuthSig: text, blob: optional(text) }, (ctx, caller, frame) =>
    answer(ctx, caller, 'restore', frame),
  ),
]
