/*
 * Renders the whole images section with played server calls and a stubbed device store. The tests
 * cover a stored retention choice that isn't offered, removing server copies, an unreachable
 * server and clearing downloads. `open` builds the props and the store for each of them, and the
 * stubbed global is taken away after each test.
 */
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { playDomains } from '../../../../app/test-domains.tsx'
import type { MediaUsage } from '../../../../domains/media/index.ts'
import { ConfirmProvider } from '../../../../ground/ui/feedback/index.ts'
import type { PaneProps } from '../../page.ts'
import { ChatMediaSettingsSection } from './ChatMediaSettingsSection.tsx'

const USAGE: MediaUsage = {
  usedBytes: 2048,
  quotaBytes: 4096,
  items: [{ mediaId: 'a', bytes: 2048, conversationRef: 'group:g', createdAt: Date.now(), retention: '1d' }],
}

/**
 * By default the device holds one received item of 1024 bytes and none of the person's own.
 * `given` is spread last, so a test can override any prop, and `unsorted` sets how many older
 * items there are.
 */
function open(given: Partial<PaneProps['chatMedia']> = {}, unsorted = 0) {
  const tally = (count: number) => ({ count, bytes: count * 1024 })
  const stored = { received: tally(1), own: tally(0), unsorted: tally(unsorted) }
  // Changes the shared `stored` object, so the `stats` call that follows a clear reports the
  // emptied tallies.
  const clear = vi.fn(async () => Object.assign(stored, { received: tally(0), unsorted: tally(0) }))
  // `stats` hands out a copy, so usage that the component took before a clear doesn't change
  // underneath it.
  vi.stubGlobal('palvorin', { media: { stats: async () => ({ ...stored }), clear } })
  const chatMedia: PaneProps['chatMedia'] = {
    enabled: true,
    tiersEnabled: true,
    directEnabled: false,
    autoDownloadFromFriends: true,
    autoCleanupDays: 0,
    defaultRetention: 'direct',
    setAutoDownload: vi.fn(),
    setAutoCleanupDays: vi.fn(),
    setDefaultRetention: vi.fn(),
    requestUsage: async () => USAGE,
    ...given,
  }
  const section = (
    <ConfirmProvider>
      <ChatMediaSettingsSection chatMedia={chatMedia} />
    </ConfirmProvider>
  )
  render(section, { wrapper: playDomains().wrapper })
  return { ...chatMedia, clear }
}

/**
 * The selector keeps to buttons inside a dialog, because the rows behind it have buttons that read
 * "Clear" as well.
 */
const confirm = async (name: string) =>
  fireEvent.click(await screen.findByText(name, { selector: 'dialog button, [aria-modal] button' }))

afterEach(() => vi.unstubAllGlobals())

test('a stored choice that the server does not offer is shown as 30 days, and stays stored', async () => {
  const { setDefaultRetention } = open()
  // Waits for the server's answer, here 2048 of 4096 bytes, so the checks below run on a settled
  // section.
  await screen.findByText(/^2 KB of 4 KB used/)
  expect(screen.getByLabelText<HTMLSelectElement>('How long the server keeps what I send').value).toBe('30d')
  expect(setDefaultRetention).not.toHaveBeenCalled()
})

test('a removal without an answer keeps the list; one with an answer shows the new usage', async () => {
  // The first removal gets null and the second gets an empty usage. The second pass starts by
  // finding the list again, which proves that the failure left it in place.
  const answers = [null, { ...USAGE, usedBytes: 0, items: [] }]
  open({ removeServerCopy: async () => answers.shift() ?? null })
  for (const shown of [
    'Couldn’t remove that copy right now — try again.',
    'Nothing of yours is on the server right now.',
  ]) {
    const list = await screen.findByRole('list', { name: 'Largest attachments on the server' })
    // The middle part is matched loosely because `createdAt` is the moment the file was loaded.
    // There is no `serverUntil`, so nothing stands between the sent time and the retention.
    expect(list.textContent).toMatch(/In a group · sent .* · kept 1 day/)
    fireEvent.click(within(list).getByRole('button'))
    await confirm('Remove')
    await screen.findByText(shown)
  }
})

test('an unreachable server is named once', async () => {
  open({ requestUsage: async () => null })
  // `findByText` fails on more than one match, so this also proves that the message isn't repeated
  // as an error note.
  await screen.findByText('Couldn’t reach the server for your usage right now.')
})

// The one received item is added to the unsorted ones: 0 gives 1 image and 3 gives 4.
test.each([
  [0, /^1 KB in 1 image on this device\./],
  [3, /^4 KB in 4 images on this device\./],
])('clearing downloads asks first only when older images go too (%i)', async (unsorted, hint) => {
  const { clear } = open({ tiersEnabled: false }, unsorted)
  await screen.findByText(hint)
  // Clicks the button in both rows. The person's own tally is zero, so that click must do nothing,
  // and the last check confirms that only `received` was cleared.
  for (const button of screen.getAllByRole('button', { name: 'Clear' })) fireEvent.click(button)
  if (unsorted > 0) {
    await screen.findByText(/^This includes 3 images saved before/)
    expect(clear).not.toHaveBeenCalled()
    await confirm('Clear')
  }
  await waitFor(() => screen.getByText('Nothing downloaded on this device.'))
  expect(clear.mock.calls).toEqual([['received']])
})
