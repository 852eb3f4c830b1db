import { act, fireEvent, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { JOIN_TOKEN } from '../../../shared/server.ts'
import { saveDiagnostics } from '../../ground/prefs/index.ts'
import { playMain } from '../../test-bridge.ts'
import { describe, installCrashReporter } from './crash-reporter.ts'
import { useAudioDebugToggle } from './diagnostics-mode.ts'
import type { Sender } from './upload.ts'
import { useDiagnostics } from './use-diagnostics.ts'

afterEach(() => void vi.unstubAllGlobals())

const SIGNED_OUT: Sender = { serverUrl: 'wss://a.example/', self: null }

/** The server refuses every report that says "refused". */
async function withReports(texts: Record<string, string>, sender: Sender) {
  const stored = new Map(Object.entries(texts))
  const main = playMain()
  main.serve(CH.diagnostics.getState, () => ({
    logDir: '',
    reports: [...stored.keys()].map((id) => ({ id, ts: '', kind: '' })),
  }))
  main.serve(CH.diagnostics.readReport, (id) => stored.get(id) ?? null)
  main.serve(CH.diagnostics.deleteReport, (id) => void stored.delete(id))
  const posted: unknown[] = []
  vi.stubGlobal('fetch', async (url: string, { body }: { body: string }) => {
    posted.push({ url, ...JSON.parse(body) })
    return { ok: !body.includes('refused') }
  })
  const hook = renderHook(useDiagnostics, { initialProps: sender })
  await act(async () => {})
  return { ...hook, stored, posted }
}

test('allowed reports go in order once the server is known; a refused one stays, a broken one is dropped', async () => {
  saveDiagnostics({ autoUpload: true })
  const texts = { a: '{"n":1}', b: '"refused"', c: '{broken', d: '{"n":4}' }
  const { result, rerender, posted } = await withReports(texts, { serverUrl: null, self: null })
  expect(posted).toEqual([])
  rerender({ ...SIGNED_OUT, self: { userId: 'u1', username: 'Ada#0001' } })
  await waitFor(() => expect(result.current.lastResult).toBe('error'))

  const user = { userId: 'u1', handle: 'Ada#0001' }
  const reports = [{ n: 1, user }, 'refused', { n: 4, user }]
  expect(posted).toEqual(reports.map((report) => ({ url: 'https://a.example/crash', token: JOIN_TOKEN, report })))
  expect(result.current).toMatchObject({ pending: 1, latest: { id: 'b' }, uploading: false })
})

test('a server that never answers holds up the send only until the time limit, and the report stays', async () => {
  const { result, stored } = await withReports({ a: '{}' }, SIGNED_OUT)
  const limit = new AbortController()
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal)
  vi.spyOn(console, 'warn').mockReturnValueOnce()
  const silence = (_url: string, { signal }: RequestInit) =>
    new Promise((_, reject) => signal?.addEventListener('abort', reject))
  vi.stubGlobal('fetch', silence)

  await act(async () => void result.current.sendAll())
  expect(result.current.uploading).toBe(true)
  await act(async () => limit.abort())
  expect([result.current.uploading, result.current.lastResult, stored.size]).toEqual([false, 'error', 1])
})

test('nothing is sent unasked, not by allowing it nor by dismissing', async () => {
  const { result, posted, stored } = await withReports({ a: '{}' }, SIGNED_OUT)
  act(() => result.current.setAutoUpload(true))
  await act(result.current.refresh)
  await act(result.current.dismissAll)
  expect([posted, stored.size, result.current.pending]).toEqual([[], 0, 0])
})

test('two sends at once post a report once', async () => {
  const { result, posted } = await withReports({ a: '{"n":1}' }, SIGNED_OUT)
  await act(() => Promise.all([result.current.sendAll(), result.current.sendAll()]))
  expect(posted).toEqual([expect.objectContaining({ report: { n: 1 } })])
  expect(result.current.lastResult).toBe('ok')
})

test.each([
  [new RangeError(), 'RangeError'],
  ['plain', 'plain'],
  [{ code: 7 }, '{"code":7}'],
  [7n, '7'],
  [undefined, undefined],
])('%s is described as %s', (thrown, message) => {
  expect(describe(thrown).message).toBe(message)
})

test('an error event is reported with its place, unless it says nothing', () => {
  const main = playMain()
  installCrashReporter()
  window.dispatchEvent(new ErrorEvent('error'))
  window.dispatchEvent(new ErrorEvent('error', { message: 'Script error.', filename: 'a.js', lineno: 3, colno: 9 }))
  expect(main.calls(CH.diagnostics.reportError)).toEqual([
    [{ kind: 'renderer-error', message: 'Script error.', details: { filename: 'a.js', line: 3, col: 9 } }],
  ])
})

test('Ctrl+Shift+D flips the audio diagnostics once for each press', () => {
  const { result } = renderHook(useAudioDebugToggle)
  const after = (key: object) => {
    fireEvent.keyDown(document.body, { key: 'D', ctrlKey: true, shiftKey: true, ...key })
    return result.current
  }
  expect([after({}), after({ repeat: true }), after({ shiftKey: false }), after({ key: 'd' })]).toEqual([
    true,
    true,
    true,
    false,
  ])
})
