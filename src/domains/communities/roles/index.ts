export { ECHO_WAIT_MS, useEchoWait } from './echo-wait.ts'
export {
  CHANNEL_PERM_META,
  inheritReadout,
  type Override,
  overrideOf,
  overrideSummary,
  overridesAnything,
  triStateOf,
} from './overrides.ts'
export { labelsIn, ROLE_KEYWORD_SYNONYMS, roleSettingId } from './permission-rows.ts'
export { EVERYONE_WARN_PERMS } from './role-draft.ts'
export { ordinal } from './role-order.ts'
export * from './use-channel-override-editor.ts'
export * from './use-community-overrides.ts'
export * from './use-member-role-queue.ts'
export * from './use-role-editor.ts'
export { NEW_ROLE } from './use-role-selection.ts'
