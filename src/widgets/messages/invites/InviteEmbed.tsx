/*
 * Draws one card for an invite code out of what the communities store knows about it.
 * useHeldPreview asks for the answer and watches the wait; InviteEmbed turns its result into a
 * busy notice, a retry notice, a refusal or a community card. Only the community card can accept
 * the invite, through useJoin, which keeps no more than a timed flag. The step from Join to Joined
 * comes from the store, once the community is listed there or a new answer says so.
 */
import Ban from 'lucide-react/icons/ban'
import LoaderCircle from 'lucide-react/icons/loader-circle'
import Users from 'lucide-react/icons/users'
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { inviteRejectText } from '../../../../shared/communities/invite-refusals.ts'
import type { InviteInfo } from '../../../../shared/frames/index.ts'
import { communityInitials } from '../../../../shared/names.ts'
import { plural } from '../../../../shared/text.ts'
import { useCommunitiesApi, useInvite, useLockoutClock, usePeekWait } from '../../../domains/communities/index.ts'
import { pick } from '../../../ground/state/source.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { ROW } from '../row/list.ts'
import styles from './InviteEmbed.module.css'

const JOINING_MS = 2500 // a refusal comes as a toast; after this the person may try again

export function InviteEmbed({ code }: { code: string }) {
  const { info, timedOut, retry, now } = useHeldPreview(code)
  // A community that is already in the store makes this a member's card whatever the answer says,
  // so an answer from before the joining needn't be fetched again.
  const listed = useCommunitiesApi(({ communities }) => Boolean(info?.communityId && communities[info.communityId]))

  // An answer wins over the time-out: one that comes late still replaces the retry notice.
  if (!info && !timedOut) return <Notice busy title="Resolving invite…" />
  if (!info) {
    const retryFromRow = (event: MouseEvent) => {
      retry()
      // React removes the button only after the handler has returned, so closest can still find
      // the row. Without this the focus would be lost with the button.
      event.currentTarget.closest<HTMLElement>(ROW)?.focus({ preventScroll: true }) // the button goes
    }
    return (
      <Notice title="Couldn't load this invite">
        <Button variant="ghost" onClick={retryFromRow}>
          Retry
        </Button>
      </Notice>
    )
  }
  // Settled before validity is looked at, so an expired or used-up invite still leads a member to
  // the community instead of showing a refusal.
  const member = listed || info.reason === 'already-member'
  if (!info.valid && !member) return <Notice title={inviteRejectText(info.reason, info.lockedUntil, now)} />
  return <CommunityCard code={code} info={info} member={member} />
}

/** All cards of a code share one answer, and one request. */
function useHeldPreview(code: string) {
  const { ensureInvitePreview, peekInvite } = useCommunitiesApi(pick('ensureInvitePreview', 'peekInvite'))
  const info = useCommunitiesApi((api) => api.inviteInfoByCode[code])
  const answered = info !== undefined

  // biome-ignore lint/correctness/useExhaustiveDependencies: leaving a community drops its answer, so ask again then
  useEffect(() => ensureInvitePreview(code), [ensureInvitePreview, code, answered])

  // The wait starts after the request, or the request could still count as pending at the time-out.
  const ask = () => ensureInvitePreview(code)
  const { timedOut, restart } = usePeekWait(answered, ask)
  // Only a lockout has an end to count down to; any other answer gives the clock undefined. The
  // clock's time goes into the refusal text, and at the end of the lockout it calls ask.
  const now = useLockoutClock(info?.reason === 'locked-out' ? info.lockedUntil : undefined, ask)

  // Restarting the wait clears the time-out, which brings the busy notice back, and peekInvite
  // sends the new request.
  function retry() {
    restart()
    peekInvite(code)
  }
  return { info, timedOut, retry, now }
}

/**
 * Serves each state that has no community to show. The spinner and aria-busy go together; without
 * busy the sign is the barred circle, for a failure and a refusal alike.
 */
const Notice = ({ title, busy, children }: { title: string; busy?: boolean; children?: ReactNode }) => (
  <div className={styles.card} aria-busy={busy}>
    <span className={styles.sign}>
      {busy ? <LoaderCircle className="icon l spin" aria-hidden /> : <Ban className="icon l" aria-hidden />}
    </span>
    <div className={styles.lines}>
      <span>Invite</span>
      <b>{title}</b>
    </div>
    {children}
  </div>
)

/**
 * The answer may lack a communityId. The avatar's accent then goes by the invite code, and the
 * Joined button is disabled because there is nothing to open.
 */
function CommunityCard({ code, info, member }: { code: string; info: InviteInfo; member: boolean }) {
  // The name falls back to '?' for the avatar, its initials and the title alike. The count has no
  // fallback, so an unknown one hides its line while 0 would still be shown.
  const { communityId, name = '?', memberCount } = info
  const { openCommunity } = useInvite()
  const { joining, join } = useJoin(code)
  return (
    <div className={styles.card}>
      <Avatar
        name={name}
        size={44}
        initials={communityInitials(name)}
        avatarUrl={info.iconUrl}
        accent={resolveAvatarGrad(info.iconAccent, communityId ?? code)}
      />
      <div className={styles.lines}>
        <span>{member ? "You're a member of" : "You've been invited to join"}</span>
        <b className="cut" title={name}>
          {name}
        </b>
        {memberCount !== undefined && (
          <span className={styles.count}>
            <Users className="icon xs" aria-hidden />
            {plural(memberCount, 'member')}
          </span>
        )}
      </div>
      {member ? (
        <Button variant="ghost" disabled={!communityId} onClick={() => communityId && openCommunity(communityId)}>
          Joined
        </Button>
      ) : (
        <Button variant="primary" unavailable={joining} onClick={join}>
          {joining ? 'Joining…' : 'Join'}
        </Button>
      )}
    </div>
  )
}

/**
 * Nothing here hears how the request ended. A success shows when the card turns into a member's;
 * otherwise the flag falls back after JOINING_MS and Join can be pressed again. The function join
 * doesn't check the flag itself: the card gives it to the button as unavailable.
 */
function useJoin(code: string) {
  const acceptCommunityInvite = useCommunitiesApi((api) => api.acceptCommunityInvite)
  const [joining, setJoining] = useState(false)

  useEffect(() => {
    if (!joining) return
    const timer = setTimeout(() => setJoining(false), JOINING_MS)
    // Also runs when the card goes away, so no timer is left to set state on it.
    return () => clearTimeout(timer)
  }, [joining])

  function join() {
    setJoining(true)
    acceptCommunityInvite(code)
  }
  return { joining, join }
}
