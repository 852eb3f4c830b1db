/** One row that the search can find. */
export interface SettingsIndexEntry<Tab extends string = string, Gate extends string = string> {
  /** The `id` of its `SettingsRow`: two dotted parts, or three for a row inside another row's block. */
  id: string
  tab: Tab
  label: string
  section?: string
  /** The row's explanation as plain text. Searched, never shown. */
  hint?: string
  /** The explanation changes with state, so there is no `hint`. */
  hintVaries?: true
  /** What people may type for it: its options, synonyms, other spellings. */
  keywords: readonly string[]
  gate?: Gate
}

export interface SettingsSearchHit<Tab extends string> {
  entry: SettingsIndexEntry<Tab>
  score: number
}

export const normalize = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

type Haystack = ReturnType<typeof haystack>

const haystack = <Tab extends string>(entry: SettingsIndexEntry<Tab>, tabLabel: (tab: Tab) => string) => ({
  label: normalize(entry.label),
  exact: new Set(entry.keywords.map(normalize)),
  rest: normalize([entry.section ?? '', tabLabel(entry.tab), ...entry.keywords].join(' ')),
  hint: normalize(entry.hint ?? ''),
})

const hasWordStarting = (text: string, token: string) => text.startsWith(token) || text.includes(` ${token}`)

/** The first rule that holds gives the score. */
const RULES: [score: number, holds: (token: string, haystack: Haystack) => boolean][] = [
  [12, (token, { label }) => label === token],
  [8, (token, { label }) => label.startsWith(token)],
  [7, (token, { exact }) => exact.has(token)],
  [6, (token, { label }) => hasWordStarting(label, token)],
  [3, (token, { label }) => label.includes(token)],
  [2, (token, { rest }) => hasWordStarting(rest, token)],
  [1, (token, { rest }) => rest.includes(token)],
  [0.5, (token, { hint }) => hasWordStarting(hint, token)],
]

const scoreToken = (token: string, fields: Haystack) => RULES.find(([, holds]) => holds(token, fields))?.[0] ?? 0

/** The entries that match every word of the query, best first; equal scores keep the order of the index. */
export function searchSettings<Tab extends string>(
  query: string,
  index: readonly SettingsIndexEntry<Tab>[],
  tabLabel: (tab: Tab) => string,
): SettingsSearchHit<Tab>[] {
  const tokens = normalize(query).split(' ').filter(Boolean)
  if (tokens.length === 0) return []
  return index
    .flatMap((entry) => {
      const fields = haystack(entry, tabLabel)
      const scores = tokens.map((token) => scoreToken(token, fields))
      return scores.includes(0) ? [] : { entry, score: scores.reduce((sum, score) => sum + score) }
    })
    .sort((a, b) => b.score - a.score)
}
