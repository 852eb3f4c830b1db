import { expect, test, vi } from 'vitest'
import { EMOJIS } from '../../../shared/emoji/catalogue.ts'
import * as prefs from './index.ts'

const { SK } = prefs
const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value))

const LOADERS = [
  [SK.prefs, prefs.loadPrefs],
  [SK.appBehavior, prefs.loadAppBehavior],
  [SK.appearance, prefs.loadAppearance],
  [SK.chatAppearance, prefs.loadChatAppearance],
  [SK.notifyPrefs, prefs.loadNotificationPrefs],
  [SK.mediaPrefs, prefs.loadMediaPrefs],
  [SK.callPrefs, prefs.loadCallPrefs],
  [SK.calendar, prefs.loadCalendarPrefs],
  [SK.panes, prefs.loadPanePrefs],
  [SK.communityOrder, prefs.loadCommunityOrder],
  [SK.emojiFreq, prefs.loadEmojiFreq],
] as const

test.each(['{broken', 'null', '7', '"text"', '[null]'])('a record stored as %s reads as its default', (stored) => {
  for (const [key, load] of LOADERS) {
    const fallback = load()
    localStorage.setItem(key, stored)
    expect(load(), key).toEqual(fallback)
  }
})

test('a wrong field falls back alone and the others are kept', () => {
  store(SK.notifyPrefs, { master: 'no', volume: 9, hideContent: true, dms: { sound: false }, calls: null })
  expect(prefs.loadNotificationPrefs()).toEqual({
    ...prefs.DEFAULT_NOTIFICATION_PREFS,
    volume: 1,
    hideContent: true,
    dms: { sound: false, notify: true },
  })
  store(SK.chatAppearance, { layout: 'spiral', align: 'full', ownTint: 'url(x)', peerTint: '#2bb673', extra: 1 })
  expect(prefs.loadChatAppearance()).toEqual({ ...prefs.DEFAULT_CHAT_APPEARANCE, align: 'full', peerTint: '#2bb673' })
  store(SK.mediaPrefs, { autoCleanupDays: '7', defaultRetention: 'direct' })
  expect(prefs.loadMediaPrefs()).toMatchObject({ autoCleanupDays: 0, defaultRetention: 'direct' })
})

test('saving some fields keeps the others, also those of a newer version', () => {
  store(SK.appearance, { theme: 'light', future: 1 })
  prefs.saveAppearance({ density: 'compact' })
  expect(JSON.parse(localStorage.getItem(SK.appearance) ?? '')).toEqual({
    theme: 'light',
    future: 1,
    density: 'compact',
  })

  prefs.savePanePref('memberList', { w: 300 })
  prefs.savePanePref('railColumn', { w: 250 })
  prefs.savePanePref('memberList', { collapsed: true })
  expect(prefs.loadPanePrefs()).toEqual({ memberList: { w: 300, collapsed: true }, railColumn: { w: 250 } })
})

test('storage that fails reaches nobody', () => {
  const fail = () => {
    throw new Error('full')
  }
  vi.stubGlobal('localStorage', { getItem: fail, setItem: fail })
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  try {
    prefs.saveAppearance({ theme: 'light' })
    expect(prefs.loadAppearance().theme).toBe('system')
  } finally {
    vi.unstubAllGlobals()
    warn.mockRestore()
  }
})

test.each([
  ['3', 3],
  ['2.5', 2],
  ['99', 0],
  ['-1', 0],
  ['x', 0],
])('the skin tone stored as %s reads as %i', (stored, index) => {
  localStorage.setItem(SK.emojiSkinTone, stored)
  expect(prefs.emojiSkinTone()).toBe(index)
})

test('the usage table has room for every emoji', () => expect(prefs.EMOJI_FREQ_MAX).toBeGreaterThan(EMOJIS.length))

test('all tones of an emoji count as one, and a full table keeps the most used', () => {
  for (const emoji of ['👍🏽', '👍', '✌🏿', '✌️', '✌️']) prefs.bumpEmojiUsage(emoji)
  expect(prefs.topEmoji(40)).toEqual(['✌️', '👍'])

  const full = Array.from({ length: prefs.EMOJI_FREQ_MAX }, (_, i) => [`e${i}`, { n: 2, last: i }])
  store(SK.emojiFreq, Object.fromEntries(full))
  prefs.bumpEmojiUsage('🎉')
  expect(Object.keys(prefs.loadEmojiFreq())).toHaveLength(prefs.EMOJI_FREQ_MAX)
  expect(prefs.loadEmojiFreq()['🎉']).toBeUndefined()
})

test("an old setting by name moves to an account once, and never when it could be someone else's", () => {
  const quiet = { voice: 0.2, stream: 1, muted: false }
  const ilvo = { userId: 'u1', name: 'Ilvo' }
  store(SK.peerAudio, { Ilvo: quiet })
  prefs.savePeerAudio({ name: 'Ilvo' }, { ...quiet, muted: true })

  prefs.migrateLegacyPeerAudio(ilvo, { nameShared: true })
  expect(prefs.loadPeerAudio(ilvo)).toEqual({ voice: 1, stream: 1, muted: false })
  prefs.migrateLegacyPeerAudio(ilvo, { nameShared: false })
  expect(prefs.loadPeerAudio(ilvo)).toEqual(quiet)
  prefs.savePeerAudio(ilvo, { ...quiet, voice: 0.9 })
  prefs.migrateLegacyPeerAudio(ilvo, { nameShared: false })
  expect(prefs.loadPeerAudio(ilvo).voice).toBe(0.9)
  expect(prefs.loadPeerAudio({ name: 'constructor' }).voice).toBe(1)
})

test("the server hears of mutes set here, and its own aren't sent back", () => {
  const sent = vi.fn()
  prefs.registerMuteSync(sent)
  prefs.setMuteUntil('a', 2000)
  prefs.setMuteFromServer('b', prefs.MUTE_FOREVER)
  expect([prefs.isConversationMuted('a', 1999), prefs.isConversationMuted('a', 2000)]).toEqual([true, false])
  prefs.clearMute('b')
  expect(prefs.isConversationMuted('b')).toBe(false)
  prefs.applyServerMutes([{ convoId: 'c', mutedUntil: 5 }])
  prefs.registerMuteSync(null)

  expect(sent.mock.calls).toEqual([
    ['a', 2000],
    ['b', 0],
  ])
  expect(['a', 'c'].map(prefs.getMuteUntil)).toEqual([0, 5])
})

test.each([
  ['  ', /^Enter a server URL/],
  ['chat example', /^Enter a valid/],
  ['https://chat.example', /must start with/],
  ['ws://172.32.0.1', /^Plaintext/],
  ['ws://10.0.0.5@chat.example', /^Plaintext/],
  [' ws://10.0.0.5:8080 ', /^usable$/],
  ['wss://chat.example', /^usable$/],
])('the address %j is judged %s', (address, verdict) => {
  expect(prefs.validateServerUrl(address) ?? 'usable').toMatch(verdict)
})

test.each([
  ['https://old.example/avatars/a.png?v=2#x', 'https://chat.example/avatars/a.png?v=2'],
  ['https://old.example/other/avatars/a.png', 'https://old.example/other/avatars/a.png'],
  ['blob:file:///avatars/1', 'blob:file:///avatars/1'],
])('the picture %s loads from %s', (stored, loaded) => {
  expect(prefs.serverMediaUrl(stored, 'wss://chat.example/gw')).toBe(loaded)
})
