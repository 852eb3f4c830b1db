export { accountDraftKey, claimLegacyDrafts, secretDraftKey } from './keys.ts'
export { forgetLastSubmits, lastSubmitOf } from './last-submits.ts'
export { keepDraftMentions, mentionsOfDraft, readDraft, restoreIntoDraft, writeDraft } from './store.ts'
export { useDraft } from './use-draft.ts'
