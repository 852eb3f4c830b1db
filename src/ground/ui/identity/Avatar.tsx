import type { ReactNode } from 'react'
import type { PresenceStatus } from '../../../../shared/frames/index.ts'
import { avatarInitial } from '../../../../shared/names.ts'
import { serverPictureUrl } from '../../prefs/index.ts'
import { classNames, styleVariables } from '../controls/index.ts'
import { isDeepGrad } from './accents.ts'
import { HostedPicture } from './HostedPicture.tsx'
import { PresenceDot } from './PresenceDot.tsx'
import { usePictureFailure } from './use-picture-failure.ts'

interface AvatarProps {
  name: string
  /** The diameter in pixels; 36 unless a stylesheet sets `--size`. */
  size?: number
  avatarUrl?: string | null
  /** Letters to show in place of the name's initial. */
  initials?: string
  /** A colour or gradient, usually from `resolveAvatarGrad`. */
  accent?: string
  status?: PresenceStatus
  mobile?: boolean
  statusLabel?: string
  pulse?: boolean
  className?: string
  onImgError?(): void
}

/** Has no accessible name: that stands beside it, or on the control that holds it. */
export function Avatar(props: AvatarProps) {
  const { name, size, avatarUrl, accent, status, mobile, statusLabel, pulse, className, onImgError } = props
  const initial = avatarInitial(name)
  const letters = props.initials ?? initial
  const src = avatarUrl && serverPictureUrl(avatarUrl)

  return (
    <span
      className={classNames('avatar', pulse && 'pulse', className)}
      style={styleVariables({ '--size': size && `${size}px`, '--face': accent })}
    >
      <span className={classNames('face', letters !== initial && 'two', (!accent || isDeepGrad(accent)) && 'deep')}>
        <Picture key={src} src={src} onError={onImgError}>
          <span aria-hidden>{letters}</span>
        </Picture>
      </span>
      {status && <PresenceDot status={status} mobile={mobile} label={statusLabel} />}
    </span>
  )
}

/** The picture, or `children` where there is none or it didn't load. */
function Picture({ src, onError, children }: { src?: string | null; onError?(): void; children: ReactNode }) {
  const [failed, fail] = usePictureFailure()
  if (!src || failed) return children

  const reportFailure = () => {
    fail()
    onError?.()
  }
  return <HostedPicture src={src} alt="" onFail={reportFailure} />
}
