// Somebody may come to read along while a line is being written that isn't for them. It is then asked about once.
import { useEffect, useRef } from 'react'
import { useOnce } from '../../ground/state/store.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { TYPING_PAUSE_MS } from '../../ground/ui/overlay/index.ts'

const NOTICED_MS = 4000 // by then, whoever has paused has looked up

/** By a key of their own, with what the writer is told of them. */
export type Readers = ReadonlyMap<string, string>

interface Newcomer {
  news: string
  /** When they came, or when the writer last wrote on without having looked up. */
  at: number
  isInLine: boolean
  askedAbout?: string
}

export function createNewReaderRule(now: () => number) {
  let newcomer: Newcomer | null = null
  let typedAt = Number.NEGATIVE_INFINITY

  return {
    came(news: string, line: string) {
      newcomer = { news, at: now(), isInLine: line !== '' }
    },

    /** The line has changed. */
    wrote() {
      if (newcomer) {
        const { at, isInLine, askedAbout } = newcomer
        const isAsked = askedAbout !== undefined
        // Perhaps with the eyes on the keys, and thinking between two lines, of which the first was asked about.
        const isBlind = now() - Math.max(at, typedAt) < (isAsked ? NOTICED_MS : TYPING_PAUSE_MS)
        newcomer = isBlind || (isInLine && !isAsked) ? { ...newcomer, at: now(), isInLine: true } : null
      }
      typedAt = now()
    },

    /** What to tell the writer instead of sending the line; null when it may go. */
    objection(line: string): string | null {
      if (!newcomer || now() - newcomer.at > NOTICED_MS || newcomer.askedAbout === line) {
        newcomer = null
        return null
      }
      newcomer = { ...newcomer, askedAbout: line } // whoever writes on without a pause hasn't seen it
      return newcomer.news
    },
  }
}

/** Returns whether the line has to wait for a second press. */
export function useNewReaders(readers: Readers, line: string): () => boolean {
  const toast = useToast()
  const rule = useOnce(() => createNewReaderRule(() => performance.now()))
  const seen = useRef({ readers, line })
  useEffect(() => {
    const last = seen.current
    seen.current = { readers, line }
    for (const [key, news] of readers) if (!last.readers.has(key)) rule.came(news, last.line)
    if (line !== last.line) rule.wrote()
  }, [rule, readers, line])

  return () => {
    const objection = rule.objection(line)
    if (objection === null) return false
    toast(`${objection} Send it again if you mean to.`, 'info')
    return true
  }
}
