// Every key names its account, so nobody sees another account's drafts.
import { DRAFT_KEY_PREFIX, readText, SK, storedKeys, writeText } from '../../ground/prefs/index.ts'
import { SECRET_DRAFT_PREFIX, writeDraft } from './store.ts'

/** Older versions kept drafts by conversation alone. */
const LEGACY_DRAFT = /^(?:dm|group|channel):/

let legacyClaimChecked = false

const accountKey = (selfId: string, conversation: string) => `u:${selfId}:${conversation}`

/** Gives the drafts that belong to no account to the first one that signs in. */
export function claimLegacyDrafts(selfId: string): void {
  if (legacyClaimChecked) return
  legacyClaimChecked = true
  if (readText(SK.draftsLegacyOwner) !== null || !writeText(SK.draftsLegacyOwner, selfId)) return

  for (const storageKey of storedKeys()) {
    const conversation = storageKey.slice(DRAFT_KEY_PREFIX.length)
    if (!storageKey.startsWith(DRAFT_KEY_PREFIX) || !LEGACY_DRAFT.test(conversation)) continue
    const [text, key] = [readText(storageKey), accountKey(selfId, conversation)]
    writeText(storageKey, null)
    if (text && readText(DRAFT_KEY_PREFIX + key) === null) writeDraft(key, text)
  }
}

/** `conversation` is "dm:<friendId>", "group:<groupId>" or "channel:<channelId>". */
export function accountDraftKey(selfId: string, conversation: string): string {
  claimLegacyDrafts(selfId)
  return accountKey(selfId, conversation)
}

/** Such a draft must not be persisted, and ends with the sign-in. */
export const secretDraftKey = (selfId: string, peerId: string): string => `${SECRET_DRAFT_PREFIX}${selfId}:${peerId}`
