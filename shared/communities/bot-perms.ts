import { BOT_ALLOWED_PERMS, PERM } from '../permissions.ts'

export const DEFAULT_BOT_PERMS: number = PERM.VIEW | PERM.POST

/** What is ticked at first for a bot whose link asks for `requested`. */
export const proposedBotPerms = (requested = DEFAULT_BOT_PERMS): number => requested & BOT_ALLOWED_PERMS || PERM.VIEW

export const withPerm = (mask: number, bit: number, on: boolean): number => (on ? mask | bit : mask & ~bit)
