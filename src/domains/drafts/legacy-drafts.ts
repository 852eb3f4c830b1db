/** Gives the drafts that belong to no account to the first one that signs in. Not built yet: none are stored. */
export function claimLegacyDrafts(_selfId: string): void {}
