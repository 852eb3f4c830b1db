import { askForRoster } from './membership.ts'
import type { Communities, Roster } from './types.ts'

/** Time for one answer. After that, news without a name is better than none. */
const ROSTER_WAIT_MS = 3000

/**
 * Hands `use` the roster, for news that names members. A missing one is asked for first; `use` runs without it when no
 * answer comes, and not at all once the community is gone.
 */
export function withRoster(
  { records, asks, options, after }: Pick<Communities, 'records' | 'asks' | 'options' | 'after'>,
  communityId: string,
  use: (roster: Roster | undefined) => void,
): void {
  const rosterNow = () => records.get().communityRosters[communityId]
  const isHeld = () => communityId in records.get().communities
  if (rosterNow()) {
    use(rosterNow())
    return
  }

  function finish() {
    stopListening()
    stopTimer()
    if (isHeld()) use(rosterNow())
  }
  const stopListening = records.subscribe(() => {
    if (rosterNow() || !isHeld()) finish()
  })
  const stopTimer = after(ROSTER_WAIT_MS, finish)
  if (!asks.rosters.isPending(communityId)) askForRoster({ asks, options }, communityId)
}
