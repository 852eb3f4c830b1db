export { accountDraftKey, claimLegacyDrafts, secretDraftKey } from './keys.ts'
export { forgetLastSubmits, lastSubmitOf, restoreLastSubmits } from './last-submits.ts'
export {
  keepDraftMentions,
  mentionsOfDraft,
  readDraft,
  restoreIntoDraft,
  restoreIntoEmptyDraft,
  takeDraft,
  writeDraft,
} from './store.ts'
export { useDraft } from './use-draft.ts'
