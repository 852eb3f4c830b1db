export { accountDraftKey, claimLegacyDrafts, secretDraftKey } from './keys.ts'
export { readDraft, restoreIntoDraft, writeDraft } from './store.ts'
export { useDraft } from './use-draft.ts'
