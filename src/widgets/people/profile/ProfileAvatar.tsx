import X from 'lucide-react/icons/x'
import { useState } from 'react'
import type { PresenceStatus } from '../../../../shared/frames/index.ts'
import { serverPictureUrl } from '../../../ground/prefs/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { Avatar } from '../../../ground/ui/identity/index.ts'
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
  zoomableAvatar?: boolean
}

export function ProfileAvatar({ displayName, accent, avatarUrl, status, mobile, zoomableAvatar }: ProfileAvatarProps) {
  // Both remember an address, so a new picture starts afresh.
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const [zoomedUrl, setZoomedUrl] = useState<string>()
  const picture = avatarUrl === brokenUrl ? undefined : avatarUrl
  const markBroken = () => setBrokenUrl(picture)

  const avatar = (
    <Avatar
      name={displayName}
      size={AVATAR_PX}
      accent={accent}
      avatarUrl={picture}
      status={status}
      mobile={mobile}
      onImgError={markBroken}
    />
  )
  if (!zoomableAvatar || !picture) return <div className={styles.portrait}>{avatar}</div>
  return (
    <>
      <button
        type="button"
        className={classNames('bare', styles.portrait)}
        title="View profile picture"
        aria-label={`View ${displayName}'s profile picture`}
        onClick={() => setZoomedUrl(picture)}
      >
        {avatar}
      </button>
      {zoomedUrl === picture && (
        <AvatarViewer name={displayName} url={picture} onBroken={markBroken} onClose={() => setZoomedUrl(undefined)} />
      )}
    </>
  )
}

interface AvatarViewerProps {
  name: string
  url: string
  onBroken(): void
  onClose(): void
}

const AvatarViewer = ({ name, url, onBroken, onClose }: AvatarViewerProps) => (
  <Modal className={classNames('w2', styles.viewer)} ariaLabel={`${name}'s profile picture`} onClose={onClose}>
    <div className={styles.viewerBar}>
      <IconButton icon={X} label="Close" onClick={onClose} />
    </div>
    <img src={serverPictureUrl(url)} alt={name} draggable={false} onError={onBroken} />
  </Modal>
)
