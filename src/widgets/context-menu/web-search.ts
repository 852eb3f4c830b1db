import { cutText } from '../../../shared/text.ts'

const SEARCH_PAGE = 'https://search.brave.com/search' // chosen because it keeps no user profiles: the text is private
const SEARCH_LABEL_MAX = 24
const SEARCH_QUERY_MAX = 300

const flatten = (text: string) => text.replace(/\s+/g, ' ').trim()

export function searchLabel(selection: string): string {
  const words = flatten(selection)
  return `Search the web for ${words.length > SEARCH_LABEL_MAX ? 'this selection' : `“${words}”`}`
}

/** Half a character can't be encoded, and a message may hold one. */
export const webSearchUrl = (query: string): string =>
  `${SEARCH_PAGE}?q=${encodeURIComponent(cutText(flatten(query), SEARCH_QUERY_MAX).toWellFormed())}`
