/*
 * Lays out a profile card from plain values and asks for no data itself. The props pass whole to
 * `ProfileAvatar` and `ProfileDetails`, which take what they need, while the name, the handle row
 * and the presence line are drawn here. The only state of the card itself is whether the QR code
 * is open. Parts without a value are left out, so the caller controls the card by what it passes.
 */
import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import QrGlyph from 'lucide-react/icons/qr-code'
import { type ReactNode, useState } from 'react'
import { classNames, IconButton, styleVariables, useCopyFeedback } from '../../../ground/ui/controls/index.ts'
import { Handle, PresenceDot } from '../../../ground/ui/identity/index.ts'
import { FriendQr } from '../friend-qr.ts'
import { ProfileAvatar, type ProfileAvatarProps } from './ProfileAvatar.tsx'
import styles from './ProfileCard.module.css'
import { ProfileDetails, type ProfileDetailsProps } from './ProfileDetails.tsx'

interface ProfileCardViewProps extends ProfileAvatarProps, ProfileDetailsProps {
  handle?: string
  /**
   * Drawn beside a presence dot if `status` is set, and alone otherwise, as with the hint
   * "Blocked".
   */
  subLabel?: string
  customStatusLine?: string
  /**
   * Sits in the coloured band at the top, which is drawn even without controls.
   */
  heroControls?: ReactNode
  actions?: ReactNode
  /** Offers the handle as a QR code. */
  friendQr?: boolean
}

/** The card from plain values: a person's dialog draws it, and so does the preview of one's own profile. */
export function ProfileCardView(props: ProfileCardViewProps) {
  const { displayName, handle, accent, status, mobile, subLabel, customStatusLine, heroControls, actions } = props
  // Holds the handle whose code is open, not a plain flag. If the card gets another handle, the
  // comparison below fails and the code closes without an effect to reset it.
  const [qrShownFor, setQrShownFor] = useState<string | null>(null)
  // Null never equals an undefined handle, so a card without a handle starts closed too.
  const qrShown = qrShownFor === handle

  return (
    <div className={styles.card}>
      <div className={styles.hero} style={styleVariables({ '--face': accent })}>
        {heroControls}
      </div>
      <div className={styles.content}>
        <ProfileAvatar {...props} />
        <div className={styles.who}>
          <h2 dir="auto">{displayName}</h2>
          {handle && (
            <div className={styles.handle}>
              <Handle handle={handle} />
              <CopyHandle handle={handle} />
              {props.friendQr && (
                <IconButton
                  small
                  icon={QrGlyph}
                  label="QR code"
                  title={qrShown ? 'Hide QR code' : 'Show a QR code to add as a friend'}
                  className={classNames(qrShown && 'active')}
                  aria-expanded={qrShown}
                  onClick={() => setQrShownFor(qrShown ? null : handle)}
                />
              )}
            </div>
          )}
          {subLabel && (
            <p className={styles.presence}>
              {status && <PresenceDot status={status} mobile={mobile} label={subLabel} />}
              {subLabel}
            </p>
          )}
          {customStatusLine && <p dir="auto">{customStatusLine}</p>}
        </div>
        {handle && qrShown && <FriendQr handle={handle} who={displayName} />}
        {actions && <div className={styles.actions}>{actions}</div>}
        <ProfileDetails {...props} />
      </div>
    </div>
  )
}

function CopyHandle({ handle }: { handle: string }) {
  const { copied, copy } = useCopyFeedback()
  // Icon and label change together after a copy. The title is set only then.
  const look = copied ? { icon: Check, label: 'Handle copied', title: 'Copied!' } : { icon: Copy, label: 'Copy handle' }
  return <IconButton small {...look} onClick={() => copy(handle)} />
}
