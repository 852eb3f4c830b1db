import { options } from '../options.ts'

/** Tells the person at the terminal what a real desktop would have shown. A test reads the record instead. */
export function announce(what: string) {
  if (!options.played) console.log(`[desktop] ${what}`)
}
