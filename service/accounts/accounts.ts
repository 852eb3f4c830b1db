/*
 * Keeps the accounts in a stored table and finds them by id, email or handle. The searches by
 * email and name go through the whole table, and rely on addAccount storing emails in normalised
 * form. A handle is a display name with a four-digit number, and names that fold to the same text
 * share one pool of numbers. addAccount itself checks neither email nor number for duplicates, so
 * its caller has to. selfOf turns a row into the record for its owner, leaving out the email and
 * the password hash.
 */
import { activeCustomStatus } from '../../shared/custom-status.ts'
import type { CustomStatus, UserRecord } from '../../shared/frames/index.ts'
import { type Context, newId } from '../core/context.ts'
import { hashPassword, type PasswordHash } from '../core/secrets.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable, updateRow } from '../store/table.ts'

export type Account = Frozen<{
  id: string
  email: string
  password: PasswordHash
  verified: boolean
  createdAt: number
  displayName: string
  discriminator: string
  formerHandles: { handle: string; until: number }[]
  lastIdentityChangeAt: number | null
  lastSeen?: number
  bio: string
  avatarAccent?: string
  avatarUrl?: string
  customStatus: CustomStatus | null
  schedulingZone: string | null
  readReceipts: boolean
  readReceiptsSetAt?: number
  shareLastSeen: boolean
  shareLastSeenSetAt?: number
  /** Any friend's AI may write without asking first. */
  aiAllowAll?: boolean
}>

export const accounts = storedTable<Account>('accounts')

/**
 * '0001' to '9999', as text, because discriminators are compared as strings: '7' wouldn't find
 * '0007'.
 */
const NUMBERS = Array.from({ length: 9999 }, (_, index) => String(index + 1).padStart(4, '0'))

/** Throws for an unknown id. Look up an id that a client sent with `accounts(ctx).get`. */
export function accountOf(ctx: Context, userId: string): Account {
  const account = accounts(ctx).get(userId)
  if (!account) throw new Error(`no account ${userId}`)
  return account
}

/**
 * Fields go in as given. An email has to pass through normaliseEmail first, or accountByEmail
 * won't find the account.
 */
export const updateAccount = (ctx: Context, userId: string, fields: Partial<Account>): Account =>
  updateRow(accounts(ctx), userId, fields)

export const normaliseEmail = (email: string): string => email.trim().toLowerCase()

export const accountByEmail = (ctx: Context, email: string): Account | undefined =>
  [...accounts(ctx).values()].find((account) => account.email === normaliseEmail(email))

/**
 * For comparing only; the name is stored as typed. A full-width 'ADA' and a plain 'ada' count as
 * the same name.
 */
const foldName = (name: string) => name.normalize('NFKC').toLowerCase()

const namesakes = (ctx: Context, name: string) =>
  [...accounts(ctx).values()].filter((account) => foldName(account.displayName) === foldName(name))

export const accountByHandle = (ctx: Context, name: string, discriminator: string): Account | undefined =>
  namesakes(ctx, name).find((account) => account.discriminator === discriminator)

export const handleOf = ({ displayName, discriminator }: Account): string => `${displayName}#${discriminator}`

/** Undefined when every number is taken for that name. */
export function freeNumber(ctx: Context, name: string): string | undefined {
  const taken = new Set(namesakes(ctx, name).map((account) => account.discriminator))
  const free = NUMBERS.filter((number) => !taken.has(number))
  // With only '0001' taken, 9998 numbers are free, and a random value of 0.5 picks index 4999,
  // which is '5001'. With none free the index is 0 in an empty list, hence undefined.
  return free[Math.floor(ctx.random() * free.length)]
}

export function addAccount(
  ctx: Context,
  fields: Pick<Account, 'displayName' | 'discriminator' | 'email' | 'verified'> & { password: string },
): Account {
  // The spread must come first: the normalised email and the password hash below then replace the
  // plain values from `fields`. Placed last, it would store the password as typed.
  const account: Account = {
    ...fields,
    id: newId(ctx, 'u'),
    email: normaliseEmail(fields.email),
    password: hashPassword(fields.password, ctx.settings.passwordCost),
    createdAt: ctx.clock.now(),
    formerHandles: [],
    lastIdentityChangeAt: null,
    bio: '',
    customStatus: null,
    schedulingZone: null,
    readReceipts: true,
    shareLastSeen: true,
  }
  accounts(ctx).set(account.id, account)
  return account
}

/** The account as its owner sees it. */
export const selfOf = (ctx: Context, account: Account): UserRecord => ({
  id: account.id,
  username: handleOf(account),
  displayName: account.displayName,
  bio: account.bio,
  avatarAccent: account.avatarAccent,
  avatarUrl: account.avatarUrl,
  customStatus: activeCustomStatus(account.customStatus, ctx.clock.now()),
  lastIdentityChangeAt: account.lastIdentityChangeAt,
  schedulingZone: account.schedulingZone,
  readReceipts: account.readReceipts,
  readReceiptsSetAt: account.readReceiptsSetAt,
  shareLastSeen: account.shareLastSeen,
  shareLastSeenSetAt: account.shareLastSeenSetAt,
  aiAllowAll: account.aiAllowAll,
})
