// What is written in a conversation and not yet sent. Every function takes a draft's key, without the storage prefix.

import type { MentionEntry } from '../../../shared/frames/index.ts'
import { MAX_LONG_TEXT_LEN } from '../../../shared/limits.ts'
import { DRAFT_KEY_PREFIX, readText, writeText } from '../../ground/prefs/index.ts'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'

const DRAFT_PERSIST_MAX = 2 * MAX_LONG_TEXT_LEN + 1 // a caption that waits for its upload, and the next message
export const SECRET_DRAFT_PREFIX = 'sdm:'

/** Secret drafts, and those that storage can't take. An entry here wins over storage. */
const memoryDrafts = new Map<string, string>()
const draftListeners = new Map<string, Set<() => void>>()
/** Whom a draft mentions. The stored text doesn't tell, so after a restart its names are plain text. */
const draftMentions = new Map<string, readonly MentionEntry[]>()
/** The words that wait for an upload. Storage keeps them with their draft, in case the page ends first. */
const captions = new Set<Caption>()

interface Caption {
  key: string
  text: string
  mentions: readonly MentionEntry[]
  persist: boolean
}

forgetAtSignOut(() => {
  const waiting = [...captions]
  captions.clear()
  waiting.forEach(putBack)
  draftMentions.clear()
  for (const key of memoryDrafts.keys()) if (key.startsWith(SECRET_DRAFT_PREFIX)) writeDraft(key, '', false)
})

export const readDraft = (key: string, persist = true): string =>
  memoryDrafts.get(key) ?? (persist ? readText(DRAFT_KEY_PREFIX + key) : null) ?? ''

/** Returns whether the text was stored. If not, the older version is removed, so that it can't return after a restart. */
function store(key: string, text: string): boolean {
  if (text && text.length <= DRAFT_PERSIST_MAX && writeText(DRAFT_KEY_PREFIX + key, text)) return true
  writeText(DRAFT_KEY_PREFIX + key, null)
  return false
}

function joined(written: string, text: string): string {
  if (!text.trim()) return written
  return written.trim() ? `${written}\n${text}` : text
}

/** The empty text clears the draft. Without `persist`, storage is never touched. */
export function writeDraft(key: string, text: string, persist = true): void {
  const waiting = [...captions].flatMap((caption) => (caption.key === key ? caption.text : []))
  const whole = waiting.reduceRight((later, caption) => joined(caption, later), text)
  const isStored = persist && store(key, whole)
  if (waiting.length === 0 && (isStored || !text)) memoryDrafts.delete(key)
  else memoryDrafts.set(key, text)
  for (const listener of [...(draftListeners.get(key) ?? [])]) listener()
}

/** Puts back a text that couldn't be sent, after whatever was written since. Secret text must never `persist`. */
export const restoreIntoDraft = (key: string, text: string, persist: boolean): void =>
  writeDraft(key, joined(readDraft(key, persist), text), persist)

function putBack({ key, text, mentions, persist }: Caption): void {
  draftMentions.set(key, [...mentions, ...(draftMentions.get(key) ?? [])])
  writeDraft(key, joined(text, readDraft(key, persist)), persist)
}

/**
 * Empties a draft that is to be sent, so that the next message can be written meanwhile. The returned function says what
 * became of it: words that weren't sent come back, before what was written since.
 */
export function takeDraft(key: string, mentions: readonly MentionEntry[] = [], persist = true) {
  const caption = { key, text: readDraft(key, persist), mentions, persist }
  captions.add(caption)
  draftMentions.delete(key)
  writeDraft(key, '', persist)
  return (isSent: boolean): void => {
    if (!captions.has(caption)) return // the account was signed out meanwhile
    captions.delete(caption)
    if (isSent) writeDraft(key, readDraft(key, persist), persist)
    else putBack(caption)
  }
}

/** Puts back a command that couldn't be sent. Returns false, and does nothing, if something was written since. */
export function restoreIntoEmptyDraft(key: string, text: string): boolean {
  const isEmpty = !readDraft(key).trim()
  if (isEmpty) writeDraft(key, text)
  return isEmpty
}

export const mentionsOfDraft = (key: string) => draftMentions.get(key)

export const keepDraftMentions = (key: string, mentions: readonly MentionEntry[]): void =>
  void draftMentions.set(key, mentions)

export function watchDraft(key: string, listener: () => void): () => void {
  const listeners = draftListeners.get(key) ?? new Set()
  draftListeners.set(key, listeners.add(listener))
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) draftListeners.delete(key)
  }
}
