// Somebody may come to read along while a line is being written that isn't for them. It is then asked about once.
import { createContext, useContext, useEffect, useRef } from 'react'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'
import { useOnce } from '../../ground/state/store.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { TYPING_PAUSE_MS } from '../../ground/ui/overlay/index.ts'

const NOTICED_MS = 4000 // by then, whoever has paused has looked up
const ANSWER_MS = 1500 // who presses again before then hasn't read the question

/** By a key of their own, with what the writer is told of them. */
export type Readers = ReadonlyMap<string, string>

interface Newcomer {
  news: string
  /** When they came, or when the writer last wrote on without having looked up. */
  at: number
  isInLine: boolean
  asked?: { about: string; at: number }
}

export function createNewReaderRule(now: () => number, ask: (news: string) => void) {
  let newcomer: Newcomer | null = null
  let typedAt = Number.NEGATIVE_INFINITY

  return {
    came(news: string, line: string) {
      newcomer = { news, at: now(), isInLine: line !== '' }
    },

    /** They don't read along any more. */
    went(news: string) {
      if (newcomer?.news === news) newcomer = null
    },

    /** The line has changed. */
    wrote() {
      if (newcomer) {
        const { at, isInLine, asked } = newcomer
        // Perhaps with the eyes on the keys, and thinking between two lines, of which the first was asked about.
        const isBlind = now() - Math.max(at, typedAt) < (asked ? NOTICED_MS : TYPING_PAUSE_MS)
        newcomer = isBlind || (isInLine && !asked) ? { ...newcomer, at: now(), isInLine: true } : null
      }
      typedAt = now()
    },

    /** Whether the line has to wait for a second press. A recording was begun that long ago. */
    holds(line: string, recordedMs = 0): boolean {
      if (!newcomer) return false
      const { at, isInLine, asked } = newcomer
      const isRepeated = asked?.about === line
      if (isRepeated && now() - asked.at < ANSWER_MS) return true
      const isNoticed = !isInLine && now() - at > Math.max(NOTICED_MS, recordedMs)
      if (isRepeated || isNoticed) {
        newcomer = null
        return false
      }
      newcomer = { ...newcomer, asked: { about: line, at: now() } } // whoever writes on without a pause hasn't seen it
      ask(newcomer.news)
      return true
    },
  }
}

/** The key of all who may read a public place. */
export const EVERYBODY = 'everybody'

/** Who read along as a half-written line was begun, by its draft. */
const begunWith = new Map<string, Readers>()
forgetAtSignOut(() => begunWith.clear())

/** Not known after a restart. Whoever has come to a group since is then asked about; a public place was hardly private. */
const withoutNewcomers = (readers: Readers): Readers => new Map([...readers].filter(([key]) => key === EVERYBODY))

interface Opening {
  /** What the writer is told at the first line, whenever that is: another chat stood where this one is now. */
  news: string
  /** The line goes. */
  onKnown(): void
}

export const OpeningContext = createContext<Opening | undefined>(undefined)

/**
 * Returns whether what is written, or was recorded for that long, has to wait for a second press. With a `draftKey`, also
 * whoever came between two visits counts.
 */
export function useNewReaders(
  readers: Readers,
  line: string,
  draftKey?: string,
): (recordedMs?: number, words?: string) => boolean {
  const opening = useContext(OpeningContext)
  const toast = useToast()
  const rule = useOnce(() =>
    createNewReaderRule(
      () => performance.now(),
      (news) => toast(`${news} Send it again if you mean to.`, 'info'),
    ),
  )
  const openingNews = opening?.news
  useEffect(() => {
    if (openingNews) rule.came(openingNews, openingNews)
  }, [rule, openingNews])
  const isBegun = draftKey !== undefined && line !== ''
  const seen = useRef({ readers: isBegun ? (begunWith.get(draftKey) ?? withoutNewcomers(readers)) : readers, line })
  const atFirstWord = useRef(seen.current.readers)
  useEffect(() => {
    const last = seen.current
    seen.current = { readers, line }
    if (line === '') atFirstWord.current = readers
    for (const [key, news] of last.readers) if (!readers.has(key)) rule.went(news)
    for (const [key, news] of readers) if (!last.readers.has(key)) rule.came(news, last.line)
    if (line !== last.line) rule.wrote()
  }, [rule, readers, line])

  useEffect(() => {
    if (draftKey !== undefined) return () => void begunWith.set(draftKey, atFirstWord.current)
  }, [draftKey])

  return (recordedMs, words = line) => {
    const isHeld = rule.holds(words, recordedMs)
    if (!isHeld) opening?.onKnown()
    return isHeld
  }
}
