import { useEffect, useState } from 'react'
import type rehypeHighlight from 'rehype-highlight'

export type Highlighter = ReturnType<typeof rehypeHighlight>

let highlighter: Highlighter | undefined
let highlighterPromise: Promise<Highlighter> | undefined

/** The step is made once: making it registers every grammar. */
function loadHighlighter(): Promise<Highlighter> {
  highlighterPromise ??= import('rehype-highlight').then(
    (loaded) => {
      highlighter = loaded.default({ detect: false })
      return highlighter
    },
    (error: unknown) => {
      highlighterPromise = undefined
      throw error
    },
  )
  return highlighterPromise
}

export function useHighlighter(needed: boolean): Highlighter | undefined {
  const [held, setHeld] = useState(() => highlighter)

  useEffect(() => {
    if (!needed || held) return
    let wanted = true
    loadHighlighter().then(
      (step) => wanted && setHeld(() => step),
      (error: unknown) => console.warn('code stays without colours: the highlighter failed to load', error),
    )
    return () => {
      wanted = false
    }
  }, [needed, held])

  return needed ? held : undefined
}
