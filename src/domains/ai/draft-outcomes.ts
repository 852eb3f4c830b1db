/** While its screen is mounted, says once in a toast what became of a sent draft. Not built yet: there are no drafts. */
export function useAiDraftOutcomes(): void {}
