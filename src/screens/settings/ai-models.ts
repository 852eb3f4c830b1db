/*
 * Turns the AI state and actions into two view models: one for the person's own AI tools, one for
 * the consents given to other people's AIs. Both are null without aiDms, and the other feature
 * flags add further keys by conditional spreads, so a missing key tells a pane that the server
 * lacks that part. Lists that name people are joined with the friend list on the way, and rows of
 * people who are not friends are left out.
 */
import { aiPermissionVersion } from '../../../shared/ai.ts'
import type { AiConsentRecord, AiReachRow, ServerFeatures, UserRecord } from '../../../shared/frames/index.ts'
import { httpBase } from '../../../shared/server.ts'
import {
  type AiApi,
  type AiPlaceLists,
  aiDraftWhere,
  aiPlaceChoices,
  aiPrivacyEntries,
} from '../../domains/ai/index.ts'
import type { FriendsApi } from '../../domains/friends/index.ts'

/**
 * The model types are derived from the builders' return values, so a key added to a builder
 * reaches its type without a second edit.
 */
export type AiModel = NonNullable<ReturnType<typeof aiModel>>
export type AiSettingsModel = ReturnType<typeof aiSettingsModel>
export type AiReachModel = ReturnType<typeof aiReachModel>
export type AiPrivacyModel = NonNullable<ReturnType<typeof aiPrivacyModel>>
export type AiPrivacyPerson = NonNullable<AiPrivacyModel['entries']>[number]

type NamedFriends = AiPlaceLists['friends']

const nameOf = (id: string, friends: NamedFriends) => friends.find(({ userId }) => userId === id)?.displayName

/** The friends whose AI may, or may not, write to the person. Null until the list is loaded. */
const aiPrivacyNamed = (records: readonly AiConsentRecord[] | null, friends: NamedFriends) =>
  aiPrivacyEntries(records)?.flatMap(({ fromUserId, state, decidedAt, quiet, seePresence }) => {
    const name = nameOf(fromUserId, friends)
    // Inside flatMap an empty array adds nothing, so this both maps and filters. A friend whose
    // display name is an empty string still stays, because the test is for undefined.
    if (name === undefined) return []
    return {
      userId: fromUserId,
      name,
      on: state === 'allowed',
      decidedAt,
      quiet: quiet === true,
      ...(state === 'declined' && { declined: true }),
      ...(seePresence !== undefined && { seePresence }),
    }
  }) ?? null

/**
 * Null means that the rows are not loaded, while an empty array means that they are loaded and
 * none belongs to a friend.
 */
const aiReachNamed = (rows: readonly AiReachRow[] | null, friends: NamedFriends) =>
  rows?.flatMap(({ userId, status }) => {
    const name = nameOf(userId, friends)
    return name === undefined ? [] : { userId, name, status }
  }) ?? null

/** The person's own AI. */
export function aiModel(api: AiApi, features: ServerFeatures, serverUrl: string, lists: AiPlaceLists) {
  if (!features.aiDms) return null
  return {
    mcpUrl: `${httpBase(serverUrl)}/mcp`,
    tokens: api.aiTokens,
    requestTokens: api.requestAiTokens,
    releaseTokens: api.releaseAiTokens,
    create: api.createAiToken,
    creating: api.aiTokenCreating,
    reveal: api.aiTokenReveal,
    clearReveal: api.clearAiTokenReveal,
    revoke: api.revokeAiToken,
    problem: api.aiTokenProblem,
    ...(features.aiSettings && { settings: aiSettingsModel(api, features, lists) }),
  }
}

/**
 * Drafts differ from the other lists: a null list becomes an empty one, so loading and having no
 * drafts look the same here.
 */
const aiSettingsModel = (api: AiApi, features: ServerFeatures, lists: AiPlaceLists) => ({
  createWithExpiry: api.createAiTokenWithExpiry,
  update: api.updateAiToken,
  settingsBase: api.aiSettingsBase,
  people: lists.friends.map(({ userId, displayName }) => ({ userId, name: displayName })),
  places: aiPlaceChoices(lists),
  activity: api.aiActivity,
  requestActivity: api.requestAiActivity,
  releaseActivity: api.releaseAiActivity,
  deleteActivity: api.deleteAiActivity,
  drafts: api.aiDrafts?.map((draft) => ({ draft, where: aiDraftWhere(draft, lists) })) ?? [],
  draftResults: api.aiDraftResults,
  sendDraft: api.sendAiDraft,
  discardDraft: api.discardAiDraft,
  ...(features.aiReach && { reach: aiReachModel(api, lists.friends) }),
})

const aiReachModel = (api: AiApi, friends: NamedFriends) => ({
  friends: aiReachNamed(api.aiReach, friends),
  request: api.requestAiReach,
  release: api.releaseAiReach,
  ask: api.askAiFriend,
  asking: api.aiAsking,
  results: api.aiAskResults,
})

/** Other people's AIs. */
export function aiPrivacyModel(
  api: AiApi,
  features: ServerFeatures,
  self: UserRecord,
  friends: Pick<FriendsApi, 'setAiAllowAll'> & { friends: NamedFriends },
) {
  if (!features.aiDms) return null
  // Searches the raw records, not the named entries, so a pending request or a person who is no
  // friend still gets the right version.
  const versionOf = (userId: string) =>
    aiPermissionVersion(api.aiPermissions?.find(({ fromUserId }) => fromUserId === userId))
  return {
    entries: aiPrivacyNamed(api.aiPermissions, friends.friends),
    request: api.requestAiPermissions,
    // The expected old state follows from the direction, not from the record: switching on names
    // 'off', switching off names 'allowed'. A declined person therefore needs allowDeclined, which
    // names 'declined'.
    set: (userId: string, on: boolean) => api.setAiPermission(userId, on, on ? 'off' : 'allowed', versionOf(userId)),
    allowDeclined: (userId: string, seePresence: boolean) =>
      api.setAiPermission(userId, true, 'declined', versionOf(userId), seePresence),
    ...(features.aiSettings && { setQuiet: api.setAiQuiet }),
    ...(features.aiReach && {
      setPresence: api.setAiPresence,
      allowAll: { on: self.aiAllowAll === true, set: friends.setAiAllowAll },
    }),
  }
}
