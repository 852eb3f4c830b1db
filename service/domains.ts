import { account } from './account.ts'
import { accountMail } from './account-mail.ts'
import { conversations } from './conversations.ts'
import type { Domain } from './core/domain.ts'
import { diagnostics } from './diagnostics.ts'
import { dmReading } from './dm-reading.ts'
import { dms } from './dms.ts'
import { friends } from './friends.ts'
import { handOff } from './hand-off.ts'
import { mailbox } from './mailbox.ts'
import { presence } from './presence.ts'
import { profile } from './profile.ts'
import { session } from './session.ts'
import { sessions } from './sessions.ts'
import { updates } from './updates.ts'

/** A new domain is one more line here. They greet in this order: friends come before conversations with them. */
export const DOMAINS: readonly Domain[] = [
  session,
  sessions,
  account,
  accountMail,
  mailbox,
  handOff,
  profile,
  friends,
  presence,
  conversations,
  dms,
  dmReading,
  diagnostics,
  updates,
]
