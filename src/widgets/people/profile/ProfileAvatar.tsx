/*
 * Shows a person's avatar, and where allowed makes it a button that opens the picture in a dialog.
 * The small avatar and the enlarged picture report failure to the same handler, so when either
 * can't be loaded both are given up, and the avatar is drawn without a picture. The URL serves as
 * the `key`, so a changed one discards both the failure and the open dialog.
 */
import X from 'lucide-react/icons/x'
import { useState } from 'react'
import type { PresenceStatus } from '../../../../shared/frames/index.ts'
import { serverPictureUrl } from '../../../ground/prefs/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { Avatar, HostedPicture, usePictureFailure } from '../../../ground/ui/identity/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import styles from './ProfileCard.module.css'

const AVATAR_PX = 84

export interface ProfileAvatarProps {
  displayName: string
  /** A gradient. */
  accent: string
  avatarUrl?: string
  status?: PresenceStatus
  mobile?: boolean
  /**
   * Has an effect only while there is a picture that hasn't failed.
   */
  zoomableAvatar?: boolean
}

/** A new picture starts afresh. */
export const ProfileAvatar = (props: ProfileAvatarProps) => <Portrait key={props.avatarUrl} {...props} />

function Portrait({ displayName, accent, avatarUrl, status, mobile, zoomableAvatar }: ProfileAvatarProps) {
  const [broken, markBroken] = usePictureFailure()
  const [zoomed, setZoomed] = useState(false)
  // From here on a broken picture is treated exactly like a missing one.
  const picture = broken ? undefined : avatarUrl
  // Closes the viewer as well as marking the picture, so `zoomed` doesn't stay set with nothing to
  // show.
  const giveUp = () => {
    setZoomed(false)
    markBroken()
  }

  const avatar = (
    <Avatar
      name={displayName}
      size={AVATAR_PX}
      accent={accent}
      avatarUrl={picture}
      status={status}
      mobile={mobile}
      onImgError={giveUp}
    />
  )
  // Without something to enlarge the avatar is a plain `div`, which keeps a button that does
  // nothing out of the tab order.
  if (!zoomableAvatar || !picture) return <div className={styles.portrait}>{avatar}</div>
  return (
    <>
      <button
        type="button"
        className={classNames('bare', styles.portrait)}
        title="View profile picture"
        aria-label={`View ${displayName}'s profile picture`}
        onClick={() => setZoomed(true)}
      >
        {avatar}
      </button>
      {zoomed && <AvatarViewer name={displayName} url={picture} onBroken={giveUp} onClose={() => setZoomed(false)} />}
    </>
  )
}

interface AvatarViewerProps {
  name: string
  url: string
  onBroken(): void
  onClose(): void
}

/**
 * Mounted only while zoomed, so `serverPictureUrl` is asked for the address when the dialog is
 * drawn, not before.
 */
const AvatarViewer = ({ name, url, onBroken, onClose }: AvatarViewerProps) => (
  <Modal className={classNames('w2', styles.viewer)} ariaLabel={`${name}'s profile picture`} onClose={onClose}>
    <div className={styles.viewerBar}>
      <IconButton icon={X} label="Close" onClick={onClose} />
    </div>
    <HostedPicture src={serverPictureUrl(url)} alt={name} onFail={onBroken} />
  </Modal>
)
