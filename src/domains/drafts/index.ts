export { accountDraftKey, claimLegacyDrafts, secretDraftKey } from './keys.ts'
export { forgetLastSubmits, lastSubmitOf } from './last-submits.ts'
export { readDraft, restoreIntoDraft, writeDraft } from './store.ts'
export { useDraft } from './use-draft.ts'
