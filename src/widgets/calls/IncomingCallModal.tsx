import Phone from 'lucide-react/icons/phone'
import PhoneOff from 'lucide-react/icons/phone-off'
import Video from 'lucide-react/icons/video'
import { type MouseEvent, useLayoutEffect, useRef } from 'react'
import { type Clock, systemClock } from '../../../shared/clock.ts'
import type { IncomingRing } from '../../domains/calls/index.ts'
import { useOnce } from '../../ground/state/store.ts'
import { classNames, takeNoClickYet, UNREAD_MS } from '../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import { isInSentence, KEYS_UNREAD_MS, Modal, refusingStrayKeys } from '../../ground/ui/overlay/index.ts'
import styles from './IncomingCallModal.module.css'

interface IncomingCallModalProps extends Pick<IncomingRing, 'from' | 'kind'> {
  onAccept(): void
  onAcceptVideo(): void
  onDecline(): void
  clock?: Clock
}

export function IncomingCallModal(props: IncomingCallModalProps) {
  const { from, kind, onAccept, onAcceptVideo, onDecline, clock = systemClock } = props
  const { userId, displayName, avatarUrl, avatarAccent } = from
  const answer = useRef<HTMLButtonElement>(null)
  const rangAt = useOnce(() => clock.monotonic())
  // Whoever was writing or clicking as it began to ring would answer unawares, and be heard without knowing it.
  const refuseStray = useOnce(() =>
    refusingStrayKeys({ writes: isInSentence(), mayBeTyping: true, now: () => clock.monotonic() }),
  )
  useLayoutEffect(() => takeNoClickYet('.urgent'), [])
  const ifMeant = (act: () => void, unreadMs = UNREAD_MS) => void (clock.monotonic() - rangAt < unreadMs || act())
  const agree = (accept: () => void) => ({
    onKeyDown: refuseStray,
    // A screen reader's press has no key, and comes to where the focus has moved.
    onClick: ({ detail }: MouseEvent) => ifMeant(accept, detail === 0 ? KEYS_UNREAD_MS : UNREAD_MS),
  })
  const decline = () => ifMeant(onDecline)
  const choices = [
    { text: 'Decline', Icon: PhoneOff, tone: styles.decline, press: { onClick: decline } },
    { text: 'Answer', Icon: Phone, ref: answer, press: agree(onAccept) },
    { text: 'Answer with video', Icon: Video, tone: styles.soft, press: agree(onAcceptVideo) },
  ]
  return (
    <Modal
      ariaLabel={`Call from ${displayName}`}
      className={classNames('w1', styles.ring)}
      dismissable={false}
      blocksBack
      keepsPopovers
      initialFocusRef={answer}
      onClose={decline}
    >
      <Avatar
        pulse
        name={displayName}
        size={72}
        avatarUrl={avatarUrl}
        accent={resolveAvatarGrad(avatarAccent, userId)}
      />
      <h2 dir="auto">{displayName}</h2>
      <p>{kind === 'video' ? 'wants to video call…' : 'is calling you…'}</p>
      <div className={styles.answers}>
        {choices.map(({ text, Icon, tone, ref, press }) => (
          <button key={text} ref={ref} type="button" className={classNames('bare', styles.answer, tone)} {...press}>
            <i>
              <Icon className="icon xl" aria-hidden />
            </i>
            {text}
          </button>
        ))}
      </div>
    </Modal>
  )
}
