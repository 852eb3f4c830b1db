export { accountDraftKey, useDraft } from './drafts.ts'
export { claimLegacyDrafts } from './legacy-drafts.ts'
