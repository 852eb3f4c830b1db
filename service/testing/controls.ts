// What a test does to the service from behind: seeding it, steering it and looking inside.
import type { ServerFeatures } from '../../shared/frames/index.ts'
import { parseJson } from '../../shared/json.ts'
import { conversationList } from '../conversations.ts'
import type { Context } from '../core/context.ts'
import { crashReports } from '../diagnostics.ts'
import { type Draft, postDm } from '../dms.ts'
import { befriend, userReports } from '../friends.ts'
import { redeemLinkCode } from '../hand-off.ts'
import { allMails } from '../mailbox.ts'
import { accountByEmail, addAccount, freeNumber, handleOf, selfOf } from '../records/accounts.ts'
import { addLogin, endLogin, type LoginEnd, logins, offerToken } from '../records/logins.ts'
import { dmOf, seatWith, storedSeat } from '../records/threads.ts'
import { isTooOld } from '../session.ts'
import { sessionRecords } from '../sessions.ts'
import { isMeant, type Who } from './line.ts'
import { publishing } from './releases.ts'

export interface TestAccount {
  id: string
  displayName: string
  handle: string
  email: string
  password: string
}

export type Controls = ReturnType<typeof createControls>

/** As a client would hold it: a copy, without the fields that JSON leaves out. */
const asSent = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))

function seeding(ctx: Context) {
  function postAs(userId: string, friendId: string, draft: Draft) {
    const seat = seatWith(ctx, userId, friendId)
    if (!seat) throw new Error(`${userId} and ${friendId} aren't friends`)
    return asSent(dmOf(seat, postDm(ctx, seat, draft)))
  }

  return {
    /** Verified, and signed in nowhere yet. */
    createAccount(displayName: string, chosen: { email?: string; password?: string } = {}): TestAccount {
      const discriminator = freeNumber(ctx, displayName) ?? '0000'
      const email = chosen.email ?? `${displayName.replace(/\W/g, '').toLowerCase()}.${discriminator}@example.com`
      const password = chosen.password ?? `password of ${displayName}`
      if (accountByEmail(ctx, email)) throw new Error(`${email} has an account`)
      const account = addAccount(ctx, { displayName, discriminator, email, password, verified: true })
      return { id: account.id, displayName, handle: handleOf(account), email, password }
    },
    /** One more device of that person, with the token for its hello. */
    signIn: (userId: string) => addLogin(ctx, userId),
    makeFriends: (userId: string, otherId: string) => befriend(ctx, userId, otherId),
    /** As if that person had sent it: whoever is connected hears of it. */
    post: (fromId: string, toId: string, body: string, extra: Omit<Draft, 'body'> = {}) =>
      postAs(fromId, toId, { body, ...extra }),
    /** "message 1", "message 2" … unless `bodyOf` says otherwise. */
    postMany: (fromId: string, toId: string, count: number, bodyOf = (number: number) => `message ${number}`) =>
      Array.from({ length: count }, (_, index) => postAs(fromId, toId, { body: bodyOf(index + 1) })),
  }
}

function steering(ctx: Context) {
  return {
    /** Offers a new token on each of those connections whose hello asked for rotation. */
    rotateToken(who: Who) {
      for (const { caller } of ctx.peers) if (caller && isMeant(caller, who)) offerToken(ctx, caller)
    },
    revoke(who: Who, reason?: LoginEnd) {
      for (const { id, userId } of logins(ctx).values()) {
        if (isMeant({ userId, sessionId: id }, who)) endLogin(ctx, id, reason)
      }
    },
    /** Cuts the links whose verdict changes, as a new deployment would: their next hello gets the new one. */
    setMinVersion(minVersion: string | null) {
      const verdicts = [...ctx.peers].map((peer) => ({ peer, wasTooOld: isTooOld(ctx, peer) }))
      ctx.settings.minVersion = minVersion
      for (const { peer, wasTooOld } of verdicts) if (isTooOld(ctx, peer) !== wasTooOld) peer.close()
    },
    /** Laid over the flags in force, and told to everyone who is signed in. */
    setFeatures(changes: ServerFeatures) {
      const features = { ...ctx.settings.features, ...changes }
      ctx.settings.features = features
      for (const { caller } of ctx.peers) caller?.send({ type: 'features-update', features })
    },
    requireVerification(required: boolean) {
      ctx.settings.requireVerification = required
    },
    /** Plays the phone that scans a sign-in code. */
    redeemLinkCode: (code: string) => redeemLinkCode(ctx, code),
  }
}

function inspection(ctx: Context) {
  return {
    accountByEmail(email: string) {
      const account = accountByEmail(ctx, email)
      return account && asSent(selfOf(ctx, account))
    },
    /** All messages between the two, oldest first, as the first of them would be sent them. */
    thread(viewerId: string, otherId: string) {
      const seat = storedSeat(ctx, viewerId, otherId)
      return asSent(seat?.thread.messages.map((message) => dmOf(seat, message)) ?? [])
    },
    conversations: (userId: string) => asSent(conversationList(ctx, userId).conversations),
    sessions: (userId: string) => sessionRecords(ctx, userId),
    mails: () => allMails(ctx),
    crashReports: () => [...crashReports(ctx).values()].map(parseJson),
    userReports: () => [...userReports(ctx).values()],
  }
}

export const createControls = (ctx: Context) => ({
  ...seeding(ctx),
  ...steering(ctx),
  ...publishing(ctx),
  ...inspection(ctx),
})
