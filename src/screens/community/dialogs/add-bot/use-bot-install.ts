/*
 * Sends a bot install and follows it to an outcome. The call itself returns nothing that is used
 * here; success is read from the community's record, a refusal comes through a claimed error, and
 * silence ends in a time-out.
 */
import { useEffect, useState } from 'react'
import { systemClock } from '../../../../../shared/clock.ts'
import { type CommunityRecord, useCommunitiesApi, useEchoWait } from '../../../../domains/communities/index.ts'
import { useStable } from '../../../../ground/state/latest.ts'

interface Attempt {
  communityId: string
  communityName: string
  mask: number
  /** Monotonic. */
  at: number
}

/**
 * Only the middle phases carry the attempt, so a refusal can't later turn into done.
 */
type Install =
  | { phase: 'editing' }
  | { phase: 'waiting' | 'unanswered' | 'done'; attempt: Attempt }
  | { phase: 'refused'; error: string }

const EDITING: Install = { phase: 'editing' }

/** An install is done once the community's record shows it. An answer that comes after the time-out still counts. */
export function useBotInstall(botId: string, onInstalled?: (communityId: string) => void) {
  const installCommunityBot = useCommunitiesApi((api) => api.installCommunityBot)
  const claimCommunityError = useCommunitiesApi((api) => api.claimCommunityError)
  const [install, setInstall] = useState<Install>(EDITING)
  // The same attempt object passes from waiting to unanswered, so the effects below keep their
  // subscription over the time-out.
  const open = install.phase === 'waiting' || install.phase === 'unanswered' ? install.attempt : null
  const heldMask = useCommunitiesApi(
    (api) => api.communities[open?.communityId ?? '']?.bots?.find((bot) => bot.botId === botId)?.permissions,
  )

  const finish = useStable((attempt: Attempt) => {
    setInstall({ phase: 'done', attempt })
    onInstalled?.(attempt.communityId)
  })
  useEffect(() => {
    // The masks must be equal: a bot holding 1 doesn't finish an attempt for 3. If it holds 3
    // already, the attempt finishes at once.
    if (open && open.mask === heldMask) finish(open)
  }, [open, heldMask, finish])

  useEffect(() => {
    if (!open) return
    // The claim's return value serves as the effect's cleanup.
    return claimCommunityError('community-bot-install', botId, (error) => setInstall({ phase: 'refused', error }))
  }, [open, botId, claimCommunityError])

  // Passing null outside the waiting phase leaves nothing to time.
  useEchoWait(install.phase === 'waiting' ? open : null, () => {
    if (open) setInstall({ phase: 'unanswered', attempt: open })
  })

  return {
    install,
    send({ id, name }: CommunityRecord, mask: number) {
      installCommunityBot(id, botId, mask)
      const attempt = { communityId: id, communityName: name, mask, at: systemClock.monotonic() }
      setInstall({ phase: 'waiting', attempt })
    },
    /** The form has changed, so the last failure no longer describes it. */
    forget: () => setInstall(EDITING),
  }
}
