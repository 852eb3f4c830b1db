// What lies over the conversation on screen: messages that arrive behind it are neither read nor silent.
import { useEffect } from 'react'
import { useFullscreen } from './fullscreen.ts'
import { createHolds } from './holds.ts'
import { useLatest } from './latest.ts'
import { useSelected } from './source.ts'

const covers = createHolds()
const closers = new Set<() => void>()

/** For a dialog that hides the conversation and may stay open for long. One that holds no input can pass its `close`. */
export function useCoversConversation(close?: () => void): void {
  useEffect(() => covers.hold(), [])
  useMakesWay(close)
}

/** Closes the dialog before a conversation is shown behind it, to which the next words belong. */
export function useMakesWay(close?: () => void): void {
  const latest = useLatest(close)
  useEffect(() => {
    const makeWay = () => latest.current?.()
    closers.add(makeWay)
    return () => void closers.delete(makeWay)
  }, [latest])
}

/** Before a conversation is shown that may lie behind such a dialog. */
export function uncoverConversation(): void {
  for (const makeWay of [...closers]) makeWay()
}

export function useConversationCovered(): boolean {
  const byDialog = useSelected(covers.held, (held) => held)
  return useFullscreen(Boolean) || byDialog
}
