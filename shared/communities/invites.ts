// Invite codes, and the links that carry them.
import type { CommunityInviteLink } from '../frames/index.ts'
import { LINK_SCHEME } from '../product.ts'

const MAX_CODE_LEN = 16

const APP_LINK = `${LINK_SCHEME}://invite/`
const MAX_CODES_IN_A_MESSAGE = 3

/** The code in a pasted link or in typed text; empty when there is none. */
export function extractInviteCode(text: string): string {
  const code = /invite\/([A-Za-z0-9]+)/.exec(text)?.[1] ?? text
  return code
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, MAX_CODE_LEN)
}

/** With its port. */
const hostOfBase = (inviteBase: string): string =>
  inviteBase
    .trim()
    .replace(/^[a-z][a-z0-9+.-]*:\/\//i, '')
    .replace(/[/?#].*/s, '')

/** The distinct codes that a message links to: first those of the app's own links, then those on the invite host. */
export function extractInviteCodes(body: string | undefined, inviteBase = '', max = MAX_CODES_IN_A_MESSAGE): string[] {
  const host = hostOfBase(inviteBase).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const codes = new Set<string>()
  for (const prefix of host ? [APP_LINK, `https?://${host}/invite/`] : [APP_LINK]) {
    for (const [, code = ''] of body?.matchAll(new RegExp(`${prefix}([a-z0-9]{1,${MAX_CODE_LEN}})`, 'gi')) ?? []) {
      if (codes.size < max) codes.add(code.toUpperCase())
    }
  }
  return [...codes]
}

/** Why a link admits nobody any more; null while it does. */
export function inviteSpent(
  { uses, maxUses, expiresAt }: Pick<CommunityInviteLink, 'uses' | 'maxUses' | 'expiresAt'>,
  now: number,
): 'expired' | 'maxed' | null {
  if (now >= (expiresAt ?? Infinity)) return 'expired'
  return uses >= (maxUses ?? Infinity) ? 'maxed' : null
}
