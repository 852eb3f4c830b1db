import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { playDomains } from '../../app/test-domains.tsx'
import { readDraft, writeDraft } from '../../domains/drafts/index.ts'
import * as media from '../../domains/media/index.ts'
import { messageAt } from '../../ground/chat/test-messages.ts'
import { createStore } from '../../ground/state/store.ts'
import { ToastProvider } from '../../ground/ui/feedback/index.ts'
import { TestThread, type TestThreadState } from './test-thread.tsx'
import type { ThreadScaffold } from './use-thread-scaffold.ts'

vi.mock('../../domains/media/index.ts', { spy: true })

const PICTURE: media.PreparedImage = {
  name: 'a.png',
  mime: 'image/png',
  ext: 'png',
  bytes: new Uint8Array(),
  sha256: '',
  blurhash: '',
  previewUrl: '',
}
const UPLOADED: media.UploadResult = { ok: true, media: { attachments: [], keys: { mediaWraps: [] } }, tier: 'legacy' }

/** Sends a captioned picture as a reply, twice in a row, and tries words meanwhile. The test ends the upload. */
function sendPicture() {
  let resolve = (_result: media.UploadResult) => {}
  const upload = new Promise<media.UploadResult>((settle) => {
    resolve = settle
  })
  const cancel = new AbortController()
  const finish = vi.fn()
  const staged = [PICTURE]
  vi.mocked(media.useMediaComposer, { partial: true }).mockReturnValue({
    inflight: null,
    setRetentionOverride() {},
    readyPrepared: () => staged,
    beginSend: () => ({ items: staged.splice(0), signal: cancel.signal, report() {}, finish }),
  })
  const client = { uploadPrepared: vi.fn(() => upload), discardUploaded: vi.fn() }
  vi.mocked(media.useMediaClient, { partial: true }).mockReturnValue(client)

  const onSend = vi.fn()
  const header = vi.fn((_t: ThreadScaffold) => null)
  const t = () => header.mock.lastCall?.[0]
  const state = createStore<TestThreadState>({ messages: [messageAt(1)], onSend })
  const thread = <TestThread state={state} header={header} />
  const { wrapper } = playDomains({ connection: { features: { mediaTiers: true } } })
  render(<ToastProvider>{thread}</ToastProvider>, { wrapper })
  writeDraft('test', ' look ', false)
  act(() => t()?.reply.handleReply(messageAt(1)))
  act(() => void [t()?.send(), t()?.send()])
  expect(client.uploadPrepared).toHaveBeenCalledOnce()
  expect(readDraft('test', false)).toBe('')
  writeDraft('test', 'next', false)
  act(() => void t()?.send())
  expect([onSend.mock.calls, readDraft('test', false)]).toEqual([[], 'next'])
  expect(document.body.textContent).toContain('Still sending')
  return { t, onSend, client, cancel, finish, end: (result: media.UploadResult) => act(async () => resolve(result)) }
}

test('an upload that succeeds goes out with the caption and the reply, and says when it is kept the older way', async () => {
  const { onSend, finish, end } = sendPicture()
  const list = screen.getByRole('log')
  list.scrollTop = 7 // reading on
  await end(UPLOADED)
  expect(list.scrollTop).toBe(7)
  expect(onSend.mock.calls).toEqual([['look', { replyToId: 'm1', attachments: [], mediaWraps: [] }]])
  expect(finish).toHaveBeenCalledWith(true)
  expect(readDraft('test', false)).toBe('next')
  expect(document.body.textContent).toContain('Sent the older way')
})

test.each([
  { ending: 'refused', result: { ok: false, refusal: { reason: 'too-large' } }, says: 'too large for the server' },
  { ending: 'failed', result: { ok: false }, says: 'Could not upload' },
  { ending: 'cancelled', result: UPLOADED, says: '' },
] as const)('a $ending upload gives back the caption, the items and the reply', async ({ ending, result, says }) => {
  const { t, onSend, client, cancel, finish, end } = sendPicture()
  if (ending === 'cancelled') cancel.abort()
  await end(result)
  expect(onSend).not.toHaveBeenCalled()
  expect(finish).toHaveBeenCalledWith(false)
  expect(client.discardUploaded).toHaveBeenCalledTimes(ending === 'cancelled' ? 1 : 0)
  expect([readDraft('test', false), t()?.reply.replyingTo?.id]).toEqual([' look \nnext', 'm1'])
  expect(document.body.textContent).toContain(says)
})
