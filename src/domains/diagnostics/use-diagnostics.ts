import { useEffect, useMemo } from 'react'
import type { DiagnosticsState } from '../../../bridge/records.ts'
import { loadDiagnostics, saveDiagnostics } from '../../ground/prefs/index.ts'
import { useLatest } from '../../ground/state/latest.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore, useOnce, useStore } from '../../ground/state/store.ts'
import { type Sender, uploadOne } from './upload.ts'

interface ReportsState extends DiagnosticsState {
  /** Stored reports are sent at the next start, without asking. */
  autoUpload: boolean
  uploading: boolean
  lastResult: 'idle' | 'ok' | 'error'
}

export type Diagnostics = ReturnType<typeof useDiagnostics>

// A failure here must not become a crash report of its own.
const warn = (error: unknown) => console.warn('[diagnostics] the stored reports are out of reach', error)

function createReports(sender: () => Sender) {
  const stored = window.palvorin?.diagnostics
  const state = createStore<ReportsState>({
    ...loadDiagnostics(),
    reports: [],
    logDir: '',
    uploading: false,
    lastResult: 'idle',
  })
  const change = (changes: Partial<ReportsState>) => state.update((before) => patched(before, changes))
  const refresh = async () => stored?.getState().then(change, warn)
  let started = false

  async function sendAll() {
    if (!stored || state.get().uploading) return
    change({ uploading: true, lastResult: 'idle' })
    await refresh()
    let failed = false
    for (const { id } of state.get().reports) {
      if (!(await uploadOne(stored, id, sender()))) failed = true
    }
    await refresh()
    change({ uploading: false, lastResult: failed ? 'error' : 'ok' })
  }

  async function dismissAll() {
    if (!stored) return
    await refresh()
    for (const { id } of state.get().reports) await stored.deleteReport(id).catch(warn)
    change({ lastResult: 'idle' })
    await refresh()
  }

  async function start() {
    if (started) return
    started = true
    await refresh()
    const { autoUpload, reports } = state.get()
    if (autoUpload && reports.length > 0) await sendAll()
  }

  function setAutoUpload(autoUpload: boolean) {
    saveDiagnostics({ autoUpload })
    change({ autoUpload })
  }

  const openLogFolder = () => void stored?.openLogFolder().catch(warn)
  return { state, start, actions: { sendAll, dismissAll, refresh, setAutoUpload, openLogFolder } }
}

/** The stored crash reports. They leave the machine only when the person asks, or has allowed it. */
export function useDiagnostics(sender: Sender) {
  const latest = useLatest(sender)
  const { state, start, actions } = useOnce(() => createReports(() => latest.current))
  const serverKnown = sender.serverUrl !== null
  useEffect(() => {
    if (serverKnown) void start()
  }, [serverKnown, start])

  const now = useStore(state)
  return useMemo(
    () => ({ ...now, ...actions, pending: now.reports.length, latest: now.reports.at(-1) }),
    [now, actions],
  )
}
