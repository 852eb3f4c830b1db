/*
 * Makes random tokens and scrypt password hashes. Each hash carries its own salt and cost, so
 * older ones still match after the cost setting changes.
 */
import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

export const newToken = (): string => randomBytes(32).toString('base64url')

/** Tokens are random and long, so a fast hash hides them well enough. */
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('base64url')

export interface PasswordHash {
  cost: number
  salt: string
  key: string
}

/**
 * N = 2 ** 15 takes slightly over 32 MiB (128 * N * 8), more than Node allows by default, hence
 * `maxmem`.
 */
const derive = (password: string, salt: string, cost: number) =>
  scryptSync(password.normalize('NFKC'), salt, 32, { N: cost, maxmem: 2 ** 28 })

export function hashPassword(password: string, cost: number): PasswordHash {
  const salt = randomBytes(16).toString('base64url')
  return { cost, salt, key: derive(password, salt, cost).toString('base64url') }
}

/**
 * Both keys are 32 bytes; `timingSafeEqual` throws on unequal lengths.
 */
export const passwordMatches = (password: string, { cost, salt, key }: PasswordHash): boolean =>
  timingSafeEqual(derive(password, salt, cost), Buffer.from(key, 'base64url'))
