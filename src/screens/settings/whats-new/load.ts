import { parseWhatsNew, type WhatsNewEntry } from './entries.ts'

let loading: Promise<WhatsNewEntry[]> | undefined

/** Loads the notes once. A failure gives no entries, and the next call tries again. */
export function loadWhatsNewEntries(): Promise<WhatsNewEntry[]> {
  loading ??= import('./release-notes.md?raw').then(
    (notes) => parseWhatsNew(notes.default),
    (error) => {
      console.warn('[page] the release notes could not be loaded', error)
      loading = undefined
      return []
    },
  )
  return loading
}
