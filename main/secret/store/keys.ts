// The records of all accounts stand side by side in one store. Ids are not escaped.

const ACCOUNT_PREFIX = 'acct.'

export const accountKey = (userId: string): string => `${ACCOUNT_PREFIX}${userId}`

/** Marks that this install once knew the account's identity. It is never deleted. */
export const heldKey = (userId: string): string => `held.${userId}`

export const pinKey = (userId: string, contactId: string): string => `pin.${userId}.${contactId}`

export const accountsIn = (keys: readonly string[]): string[] =>
  keys.filter((key) => key.startsWith(ACCOUNT_PREFIX)).map((key) => key.slice(ACCOUNT_PREFIX.length))

/** An id may contain dots, so the pins of account "a.b" also begin like those of account "a". */
export function pinKeysOf(userId: string, keys: readonly string[]): string[] {
  const isPinOf = (key: string, owner: string) => key.startsWith(pinKey(owner, ''))
  const longer = accountsIn(keys).filter((other) => other.startsWith(`${userId}.`))
  return keys.filter((key) => isPinOf(key, userId) && !longer.some((other) => isPinOf(key, other)))
}
