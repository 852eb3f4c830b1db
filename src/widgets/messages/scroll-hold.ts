import { createContext } from 'react'

/** A row calls this before the paint in which it grows, so that the thread keeps the reader's place. */
export const ThreadScrollHoldContext = createContext<() => void>(() => {})
