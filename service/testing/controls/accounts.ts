import type { UserRecord } from '../../../shared/frames/index.ts'
import { accountByEmail, addAccount, freeNumber, handleOf, selfOf } from '../../accounts/accounts.ts'
import { redeemLinkCode } from '../../accounts/hand-off.ts'
import { addLogin, endLogin, type LoginEnd, logins, offerToken } from '../../accounts/logins.ts'
import { allMails } from '../../accounts/mailbox.ts'
import { sessionRecords } from '../../accounts/sessions.ts'
import type { Context } from '../../core/context.ts'
import { changeSelf } from '../../friends/profile.ts'
import { isMeant, type Who } from '../line.ts'
import { asSent } from './as-sent.ts'

export interface TestAccount {
  id: string
  displayName: string
  handle: string
  email: string
  password: string
}

export const accountControls = (ctx: Context) => ({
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
  /** Offers a new token on each of those connections whose hello asked for rotation. */
  rotateToken(who: Who) {
    for (const { caller } of ctx.peers) if (caller && isMeant(caller, who)) offerToken(ctx, caller)
  },
  revoke(who: Who, reason?: LoginEnd) {
    for (const { id, userId } of logins(ctx).values()) {
      if (isMeant({ userId, sessionId: id }, who)) endLogin(ctx, id, reason)
    }
  },
  /** Does what a phone does when it scans a sign-in code. */
  redeemLinkCode: (code: string) => redeemLinkCode(ctx, code),
  accountByEmail(email: string) {
    const account = accountByEmail(ctx, email)
    return account && asSent<UserRecord>(selfOf(ctx, account))
  },
  /** As if they had uploaded what is at that address. */
  setPicture: (userId: string, avatarUrl: string) => changeSelf(ctx, { userId }, { avatarUrl }),
  sessions: (userId: string) => sessionRecords(ctx, userId),
  mails: () => allMails(ctx),
})
