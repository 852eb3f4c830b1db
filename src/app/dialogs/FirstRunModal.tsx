/*
 * Greets a person on their first run: it shows their handle, helps them add a first friend, and
 * offers ways on to a community or the phone app. The modal decides nothing itself. Its buttons
 * report to the callbacks it was given, and the only state here is the short-lived feedback after
 * copying the handle. The caller holds whether the welcome is open, so it must unmount it in
 * answer to onClose.
 */
import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import Smartphone from 'lucide-react/icons/smartphone'
import Users from 'lucide-react/icons/users'
import { type ReactNode, useId } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { Button, classNames, StatusLine, useCopyFeedback } from '../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import { AddFirstFriend } from './AddFirstFriend.tsx'
import styles from './FirstRunModal.module.css'

/**
 * The callbacks for creating, joining and the phone app do not imply onClose. A caller that wants
 * the welcome gone after one of them must close it there, as Welcome does for the phone app.
 */
interface FirstRunProps {
  self: UserRecord
  onCreateCommunity(): void
  onJoinInvite(): void
  /**
   * Left out, its whole section disappears, heading included.
   */
  onGetPhoneApp?(): void
  onClose(): void
}

export function FirstRunModal({ self, onCreateCommunity, onJoinInvite, onGetPhoneApp, onClose }: FirstRunProps) {
  // Ties the dialog's description to the lead paragraph that OwnHandle draws. Both must get the
  // same id.
  const leadId = useId()
  return (
    <Modal
      className={classNames('w2', styles.welcome)}
      title={`Welcome, ${isolate(self.displayName)}!`}
      ariaLabel="Welcome to Palvorin"
      ariaDescribedBy={leadId}
      onClose={onClose}
    >
      <div className={styles.sections}>
        <OwnHandle self={self} leadId={leadId} />
        <AddFirstFriend ownHandle={self.username} />
        <Ways label="Or start a space">
          <Button variant="ghost" onClick={onCreateCommunity}>
            <Users className="icon s" aria-hidden />
            Create a community
          </Button>
          <Button variant="ghost" onClick={onJoinInvite}>
            Join with a code
          </Button>
        </Ways>
        {onGetPhoneApp && (
          <Ways label="Take it with you">
            <Button variant="ghost" onClick={onGetPhoneApp}>
              <Smartphone className="icon s" aria-hidden />
              Get Palvorin on your phone
            </Button>
          </Ways>
        )}
      </div>
      <footer>
        <Button variant="primary" className="wide" onClick={onClose}>
          Get started
        </Button>
      </footer>
    </Modal>
  )
}

function OwnHandle({ self, leadId }: { self: UserRecord; leadId: string }) {
  // The button's aria-label replaces its visible text for a screen reader, so the change to
  // "Copied!" is repeated in the StatusLine below.
  const { copied, copy } = useCopyFeedback()
  const Icon = copied ? Check : Copy
  // Splits at the last '#', which stays with the number: "kit#0420" gives 3, so "kit" and "#0420".
  // Only the name sits in bdi, so a right-to-left name cannot reorder the number.
  const numberAt = self.username.lastIndexOf('#')
  const accent = resolveAvatarGrad(self.avatarAccent, self.id)
  return (
    <div className={styles.own}>
      <Avatar name={self.displayName} size={56} avatarUrl={self.avatarUrl} accent={accent} />
      <p id={leadId} className={styles.lead}>
        This is <b>your handle</b> — <span>share it so friends can add you.</span>
      </p>
      <div className={styles.plate}>
        <p className={styles.handle}>
          <bdi>{self.username.slice(0, numberAt)}</bdi>
          <span className="num">{self.username.slice(numberAt)}</span>
        </p>
        <Button variant="ghost" className="small" aria-label="Copy your handle" onClick={() => copy(self.username)}>
          <Icon className={classNames('icon s', copied && styles.copied)} aria-hidden />
          {copied ? 'Copied!' : 'Copy'}
        </Button>
      </div>
      <StatusLine unseen>{copied && 'Copied!'}</StatusLine>
    </div>
  )
}

function Ways({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h3 className={styles.label}>{label}</h3>
      <div className={classNames(styles.line, styles.ways)}>{children}</div>
    </section>
  )
}
