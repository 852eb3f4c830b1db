import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { MAX_LONG_TEXT_LEN } from '../../../shared/limits.ts'
import { DRAFT_KEY_PREFIX } from '../../ground/prefs/index.ts'
import { readDraft, restoreIntoDraft, restoreIntoEmptyDraft, takeDraft, useDraft, writeDraft } from './index.ts'

const stored = (key: string) => localStorage.getItem(DRAFT_KEY_PREFIX + key)

beforeEach(() => localStorage.clear())

test('a draft that is too long to store lasts for this run, and its older version is gone', () => {
  const message = 'a'.repeat(MAX_LONG_TEXT_LEN)
  writeDraft('long', message)
  const settle = takeDraft('long')
  writeDraft('long', message)
  settle(false)
  const longest = `${message}\n${message}`
  expect(stored('long')).toBe(longest)
  writeDraft('long', `${longest}a`)
  expect([stored('long'), readDraft('long')]).toEqual([null, `${longest}a`])
  writeDraft('long', '')
  expect(readDraft('long')).toBe('')
})

test('so does one that storage refuses', () => {
  writeDraft('full', 'old')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const setItem = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  writeDraft('full', 'new')
  setItem.mockRestore()
  expect([stored('full'), readDraft('full')]).toEqual([null, 'new'])
})

test('a secret draft never reaches storage, and takes back what failed to send', () => {
  writeDraft('secret', ' ', false)
  restoreIntoDraft('secret', 'one', false)
  restoreIntoDraft('secret', 'two', false)
  expect([readDraft('secret', false), localStorage.length]).toEqual(['one\ntwo', 0])
})

test.each([
  ['sent', 'next'],
  ['not sent', 'caption\nnext'],
])('a caption that was %s leaves what was written since; until then a page that ends loses neither', (became, left) => {
  writeDraft('photo', 'caption')
  const settle = takeDraft('photo')
  expect([readDraft('photo'), stored('photo')]).toEqual(['', 'caption'])
  writeDraft('photo', 'next')
  expect([readDraft('photo'), stored('photo')]).toEqual(['next', 'caption\nnext'])
  settle(became === 'sent')
  expect([readDraft('photo'), stored('photo')]).toEqual([left, left])
})

test('a command returns only to a draft in which nothing was written since', () => {
  expect([restoreIntoEmptyDraft('talk', '/book 4'), readDraft('talk')]).toEqual([true, '/book 4'])
  writeDraft('talk', 'Thanks, see')
  expect([restoreIntoEmptyDraft('talk', '/book 4'), readDraft('talk')]).toEqual([false, 'Thanks, see'])
})

test('two views of a draft show each other’s keys; a view without a key keeps its text to itself', () => {
  const views = renderHook(() => [useDraft('both'), useDraft('both'), useDraft(undefined), useDraft(undefined)])
  act(() => views.result.current[0]?.[1]('shared'))
  act(() => views.result.current[2]?.[1]('own'))
  expect(views.result.current.map(([text]) => text)).toEqual(['shared', 'shared', 'own', ''])
})

test('old drafts go to the first account alone, and never replace one of its own', async () => {
  const afterStart = async (selfId: string, conversation: string) => {
    vi.resetModules()
    const drafts = await import('./index.ts')
    return drafts.readDraft(drafts.accountDraftKey(selfId, conversation))
  }
  const old = { 'dm:bea': 'old', 'group:crew': 'older', 'u:ada:group:crew': 'newer' }
  for (const [key, text] of Object.entries(old)) localStorage.setItem(DRAFT_KEY_PREFIX + key, text)

  expect(await afterStart('ada', 'dm:bea')).toBe('old')
  expect([stored('dm:bea'), stored('group:crew'), stored('u:ada:group:crew')]).toEqual([null, null, 'newer'])
  localStorage.setItem(`${DRAFT_KEY_PREFIX}dm:bea`, 'of an older version')
  expect(await afterStart('cleo', 'dm:bea')).toBe('')
})
