import { useEffect, useMemo, useReducer, useRef } from 'react'
import { cmpVersion } from '../../../../shared/version.ts'
import { loadWhatsNewState, SK, saveWhatsNewState, storageKey, storedKeys } from '../../../ground/prefs/index.ts'
import { handsRest } from '../../../ground/ui/overlay/index.ts'
import { entriesSince, type WhatsNewEntry } from './entries.ts'
import { loadWhatsNewEntries } from './load.ts'

interface WhatsNewView {
  open: boolean
  /** They opened by themselves. */
  unasked: boolean
  entries: readonly WhatsNewEntry[]
  /** Releases after this version are marked as new. */
  highlightSince: string | null
  /** The notes open by themselves after an update. */
  autoShow: boolean
}

export type WhatsNewApi = ReturnType<typeof useWhatsNew>

const hasPriorPalvorinState = () => storedKeys().some((key) => key.startsWith(storageKey('')) && key !== SK.whatsNew)

// Asked while the program loads: its first draw already stores keys, and a new person would look like an old one.
const RETURNING = hasPriorPalvorinState()

async function runningVersion(): Promise<string | undefined> {
  try {
    return await window.palvorin?.getAppVersion()
  } catch (error) {
    console.warn('[page] the version could not be read', error)
    return undefined
  }
}

const isUnseen = (version: string, lastSeen: string | undefined) => !lastSeen || cmpVersion(version, lastSeen) > 0

/** Never lowers the mark, so that going back a version and forward again shows nothing twice. */
function markSeen(version: string) {
  if (isUnseen(version, loadWhatsNewState().lastSeen)) saveWhatsNewState({ lastSeen: version })
}

/** What to open with after an update; nothing when there is no news. Loads the notes only if they may be shown. */
async function newsOf(version: string) {
  const { lastSeen, autoShow } = loadWhatsNewState()
  if (!isUnseen(version, lastSeen)) return
  if (!autoShow || !(lastSeen || RETURNING)) return markSeen(version)

  const entries = await loadWhatsNewEntries()
  if (entries.length === 0) return
  if (entriesSince(entries, lastSeen).length === 0) return markSeen(version)
  return { entries, highlightSince: lastSeen || (entries[1]?.version ?? null) }
}

const closed = (): WhatsNewView => ({
  open: false,
  unasked: false,
  entries: [],
  highlightSince: null,
  autoShow: loadWhatsNewState().autoShow,
})
const changed = (view: WhatsNewView, changes: Partial<WhatsNewView>) => ({ ...view, ...changes })

export function useWhatsNew() {
  const [view, change] = useReducer(changed, undefined, closed)
  const shownByHand = useRef(false)
  const version = useRef<string>(undefined)

  useEffect(() => {
    runningVersion().then(async (running) => {
      version.current = running
      const news = running && !shownByHand.current && (await newsOf(running))
      if (news) await handsRest()
      if (news && !shownByHand.current) change({ ...news, open: true, unasked: true })
    })
  }, [])

  return useMemo(
    () => ({
      ...view,
      show() {
        shownByHand.current = true
        loadWhatsNewEntries().then((entries) => change({ entries, highlightSince: null, open: true, unasked: false }))
      },
      close() {
        if (version.current && view.entries.length > 0) markSeen(version.current)
        change({ open: false })
      },
      setAutoShow(autoShow: boolean) {
        saveWhatsNewState({ autoShow })
        change({ autoShow })
      },
    }),
    [view],
  )
}
