import { setTimeout as sleep } from 'node:timers/promises'
import { unlessGone } from '../chromium/pipe.ts'
import type { Placement, Tab } from './tab.ts'

const LOOK_EVERY_MS = 100
/** The window manager takes its time to do what it is asked. */
const SETTLE_MS = 250

interface OnDisplay {
  /** Where the program wants the window. */
  wanted(): Placement
  /** The person has minimised, restored or maximised it. */
  onMoved(placement: Placement): void
}

/** Keeps a real window and what the program believes of it the same; the protocol has no event for that. */
export function keepPlaced(opening: Promise<Tab>, { wanted, onMoved }: OnDisplay) {
  async function follow(tab: Tab) {
    let agreed: Placement = 'normal'
    let seen = await tab.placement()
    for (;;) {
      const asked: boolean = wanted() !== agreed
      agreed = wanted()
      if (asked) await tab.place(agreed)
      await sleep(asked ? SETTLE_MS : LOOK_EVERY_MS)

      const before = seen
      seen = await tab.placement()
      if (seen === before || seen === agreed || wanted() !== agreed) continue
      onMoved(seen)
      agreed = wanted()
    }
  }
  // It ends when the window no longer answers.
  unlessGone(opening.then(follow))
}
