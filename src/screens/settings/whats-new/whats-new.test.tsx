/*
 * Checks the parser, the hook that decides whether the notes open, and the dialog. The parser runs
 * on a made-up text and on the shipped notes. The hook tests replace the loader with a mock that
 * holds three releases by default, and go through start, which imports the hook's module anew.
 * What was last seen lives in localStorage, which is cleared before each test.
 */
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { version as PACKAGED } from '../../../../package.json'
import { cmpVersion } from '../../../../shared/version.ts'
import { loadWhatsNewState, SK, saveWhatsNewState, type WhatsNewState } from '../../../ground/prefs/index.ts'
import { parseWhatsNew } from './entries.ts'
import NOTES from './release-notes.md?raw'
import { WhatsNewModal } from './WhatsNewModal.tsx'

const release = (version: string) => ({ version, date: '2026-01-01', body: `About ${version}` })

test('only versioned second-level headings begin a release, and the latest comes first', () => {
  // The heading without a date is no heading, so it stays in the body of 0.9.0. The [Unreleased]
  // one does open an entry, which is dropped together with its line. 0.10.0 must come before
  // 0.9.0, which comparing them as plain text would get wrong.
  const text = [
    '# Notes',
    '## Phone',
    '### [3.0.0] - 2026-03-01',
    '## [0.9.0] - 2026-01-01 ',
    '',
    'Old',
    '## [0.9.1] -',
    '',
    '## [Unreleased] - soon',
    'Hidden',
    '##[0.10.0]-2026-02-01',
    'New',
    '## Other',
  ]
  expect(parseWhatsNew(text.join('\r\n'))).toEqual([
    { version: '0.10.0', date: '2026-02-01', body: 'New\n## Other' },
    { version: '0.9.0', date: '2026-01-01', body: 'Old\n## [0.9.1] -' },
  ])
})

test('the shipped notes hold a release, and none that is ahead of the program', () => {
  const [newest] = parseWhatsNew(NOTES)
  expect(newest && cmpVersion(newest.version, PACKAGED)).toBeLessThanOrEqual(0)
})

/**
 * Hoisted because vi.mock runs ahead of the imports and its factory needs the function by then.
 * The modules loaded anew by start also get this same function.
 */
const loadWhatsNewEntries = vi.hoisted(() => vi.fn())
vi.mock('./load.ts', () => ({ loadWhatsNewEntries }))

beforeEach(() => {
  localStorage.clear()
  loadWhatsNewEntries.mockReset().mockResolvedValue(['1.6.0', '1.5.0', '1.4.0'].map(release))
})

/** Loads the program anew; a key is stored before its first draw, as at a real start. */
async function start(version: string, stored: Partial<WhatsNewState>, returning = true) {
  saveWhatsNewState(stored)
  if (returning) localStorage.setItem(SK.prefs, '{}')
  vi.stubGlobal('palvorin', { getAppVersion: async () => version })
  onTestFinished(() => void vi.unstubAllGlobals())
  // The hook's module looks at the stored keys once, on import. It must therefore be loaded after
  // the earlier keys are set, and before the appearance key, which must not make a new person look
  // like a returning one.
  vi.resetModules()
  const { useWhatsNew } = await import('./use-whats-new.ts')
  localStorage.setItem(SK.appearance, '{}')
  const { result } = renderHook(useWhatsNew)
  await act(async () => {})
  return result
}

// The last column is the mark expected both before and after reading by hand. Going back from
// 1.5.0 to 1.4.0 leaves it at 1.5.0, and an empty version is neither looked up nor marked on
// closing.
test.each([
  ['a new person', '1.6.0', {}, false, '1.6.0'],
  ['an update with the notes switched off', '1.6.0', { lastSeen: '1.4.0', autoShow: false }, true, '1.6.0'],
  ['an update without news', '1.6.1', { lastSeen: '1.6.0' }, true, '1.6.1'],
  ['the same version', '1.5.0', { lastSeen: '1.5.0' }, true, '1.5.0'],
  ['an older version', '1.4.0', { lastSeen: '1.5.0' }, true, '1.5.0'],
  ['an unknown version', '', { lastSeen: '1.4.0' }, true, '1.4.0'],
])(
  'the notes stay shut for %s, and reading them by hand marks nothing',
  async (_, version, stored, returning, lastSeen) => {
    const notes = await start(version, stored, returning)
    expect([notes.current.open, loadWhatsNewState().lastSeen]).toEqual([false, lastSeen])
    await act(async () => notes.current.show())
    expect(notes.current).toMatchObject({ open: true, unasked: false, highlightSince: null, entries: { length: 3 } })
    act(() => notes.current.close())
    expect([notes.current.open, loadWhatsNewState().lastSeen]).toEqual([false, lastSeen])
  },
)

// A returning person without a mark gets the second entry, 1.5.0, as the limit, so just the newest
// release counts as new.
test.each([
  ['1.4.0', '1.4.0'],
  [undefined, '1.5.0'],
])('an update from %s marks what came after %s, and is seen once closed', async (lastSeen, highlightSince) => {
  const notes = await start('1.6.0', { lastSeen })
  expect(notes.current).toMatchObject({ open: true, unasked: true, highlightSince })
  expect(loadWhatsNewState().lastSeen).toBe(lastSeen)
  act(() => notes.current.close())
  expect(loadWhatsNewState().lastSeen).toBe('1.6.0')
})

test('notes that failed to load are not counted as seen', async () => {
  // An empty list is what a failed load gives. Closing the dialog over it must not move the mark
  // to 1.6.0.
  loadWhatsNewEntries.mockResolvedValue([])
  const notes = await start('1.6.0', { lastSeen: '1.4.0' })
  expect(notes.current.open).toBe(false)
  await act(async () => notes.current.show())
  act(() => notes.current.close())
  expect(loadWhatsNewState().lastSeen).toBe('1.4.0')
})

// With 3 new releases the first page of 12 is enough, and one step of 25 makes 37. With 30 the
// list starts at 30, and the step would reach 55 but ends at the 50 there are.
test.each([
  [3, 12, 37],
  [30, 30, 50],
])('of 50 releases with %i new ones the dialog draws %i, then %i', (fresh, first, then) => {
  const entries = Array.from({ length: 50 }, (_, age) => release(`1.${50 - age}.0`))
  render(
    <WhatsNewModal
      entries={entries}
      highlightSince={`1.${50 - fresh}.0`}
      autoShow
      onSetAutoShow={() => {}}
      onClose={() => {}}
    />,
  )
  screen.getByText(`${fresh} updates since you were last here`)
  expect([screen.getAllByText('New').length, screen.getAllByRole('article').length]).toEqual([fresh, first])
  fireEvent.click(screen.getByRole('button', { name: `Show older releases ${50 - first} more` }))
  expect(screen.getAllByRole('article')).toHaveLength(then)
  expect(document.activeElement).toBe(screen.getAllByRole('article')[first])
})
