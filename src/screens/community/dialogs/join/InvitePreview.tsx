/*
 * Looks up an invite code and shows what it leads to: a community to join, a refusal, or a wait.
 * The hook asks the server for a fresh answer and watches the store for it, while the component
 * derives its body and buttons from that answer and the time-out. An answer that arrives after the
 * time-out still replaces the waiting view, because the store stays watched.
 */
import Ban from 'lucide-react/icons/ban'
import CloudOff from 'lucide-react/icons/cloud-off'
import LoaderCircle from 'lucide-react/icons/loader-circle'
import { useLayoutEffect, useRef } from 'react'
import { inviteRejectSentence } from '../../../../../shared/communities/invite-refusals.ts'
import type { InviteInfo } from '../../../../../shared/frames/index.ts'
import { communityInitials } from '../../../../../shared/names.ts'
import { plural } from '../../../../../shared/text.ts'
import { useCommunitiesApi, useLockoutClock, usePeekWait } from '../../../../domains/communities/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../../ground/ui/identity/index.ts'
import { focusIfDropped } from '../../../../ground/ui/overlay/index.ts'
import styles from './JoinCommunityModal.module.css'

const STILL_WAITING = "Still waiting for the server. It'll appear on its own once you're back online — or retry now."

interface InvitePreviewProps {
  code: string
  /** Only for a typed code. */
  onBack?(): void
  onClose(): void
  onJoin(): void
}

export function InvitePreview({ code, onBack, onClose, onJoin }: InvitePreviewProps) {
  const { info, timedOut, retry, now } = useFreshPreview(code)
  // A valid invite to a community that the person is already in still shows its card, but offers
  // no "Join".
  const joinable = info?.valid && info.reason !== 'already-member'
  // While the first wait runs there are no buttons, and the body is marked busy. They appear with
  // an answer or at the time-out.
  const hasButtons = info !== undefined || timedOut
  // A joinable invite gets no "Close". One for an existing member does, even beside "Back". After
  // a refusal or a time-out, "Close" stands in only where there is no "Back", as with a code that
  // wasn't typed.
  const offersClose = info?.valid ? !joinable : !onBack

  // A step may remove the focused button. The frame takes the focus, never "Join": a stray Enter must not join.
  const body = useRef<HTMLDivElement>(null)
  // Has no dependency list on purpose: any render may take away the focused button, so the check
  // must follow each one. As a layout effect it runs before the browser paints.
  useLayoutEffect(() => focusIfDropped(body.current?.closest<HTMLElement>('[role="dialog"]')))

  return (
    <>
      <div ref={body} className={`body ${styles.preview}`} role="status" aria-busy={!hasButtons}>
        {!info && <Waiting timedOut={timedOut} />}
        {info && (info.valid ? <CommunityCard info={info} /> : <Refusal info={info} now={now} />)}
      </div>
      <footer className={styles.buttons}>
        {hasButtons && onBack && (
          <Button variant="ghost" onClick={() => onBack()}>
            Back
          </Button>
        )}
        {hasButtons && offersClose && (
          <Button variant="ghost" onClick={() => onClose()}>
            Close
          </Button>
        )}
        {timedOut && (
          <Button variant="primary" onClick={retry}>
            Retry
          </Button>
        )}
        {joinable && (
          <Button variant="primary" onClick={() => onJoin()}>
            Join
          </Button>
        )}
      </footer>
    </>
  )
}

/**
 * Ties the request, the stored answer and two clocks to one code. Answers are stored by code, so
 * one from an earlier look-up may be there already when this mounts.
 */
function useFreshPreview(code: string) {
  const peekInvite = useCommunitiesApi((api) => api.peekInvite)
  const info = useCommunitiesApi((api) => api.inviteInfoByCode[code])
  // An answer of any sort ends the wait, a refusal included; only undefined counts as none.
  const { timedOut, restart } = usePeekWait(info !== undefined)
  // Only a locked-out refusal hands its end time to the clock; otherwise it gets undefined. The
  // callback asks about the same code again.
  const now = useLockoutClock(info?.reason === 'locked-out' ? info.lockedUntil : undefined, () => peekInvite(code))

  // Before the first paint, so that an older answer for the code never shows.
  useLayoutEffect(() => peekInvite(code), [peekInvite, code])

  // Needs both steps: restarting alone would wait for a request that was never sent, and asking
  // alone would leave the old time-out standing.
  function retry() {
    restart()
    peekInvite(code)
  }
  return { info, timedOut, retry, now }
}

const Waiting = ({ timedOut }: { timedOut: boolean }) => (
  <>
    {timedOut ? <CloudOff className="icon xl" aria-hidden /> : <LoaderCircle className="icon xl spin" aria-hidden />}
    <p>{timedOut ? STILL_WAITING : 'Looking up invite…'}</p>
  </>
)

/**
 * The time now comes in as a prop, so a sentence about a lockout can follow the clock as the
 * parent renders again.
 */
const Refusal = ({ info, now }: { info: InviteInfo; now: number }) => (
  <>
    <Ban className="icon xl" aria-hidden />
    <p className={styles.refusal}>{inviteRejectSentence(info.reason, info.lockedUntil, now)}</p>
  </>
)

function CommunityCard({ info }: { info: InviteInfo }) {
  // The "?" replaces only an undefined name, and it feeds the initials as well as the heading. A
  // count of 0 is still shown, because the test below is for undefined and not for a falsy number.
  const { name = '?', memberCount } = info
  return (
    <>
      <Avatar
        name={name}
        size={64}
        initials={communityInitials(name)}
        avatarUrl={info.iconUrl}
        accent={resolveAvatarGrad(info.iconAccent, info.communityId ?? '')}
      />
      <div className={styles.card}>
        <p>{info.reason === 'already-member' ? "You're already a member of" : "You've been invited to join"}</p>
        <h3 dir="auto">{name}</h3>
        {memberCount !== undefined && <p className="field-note">{plural(memberCount, 'member')}</p>}
      </div>
    </>
  )
}
