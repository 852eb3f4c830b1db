import MicOff from 'lucide-react/icons/mic-off'
import VolumeX from 'lucide-react/icons/volume-x'
import type { ReactNode } from 'react'
import { classNames, styleVariables } from '../../../ground/ui/controls/index.ts'
import { Avatar } from '../../../ground/ui/identity/index.ts'
import type { CallTile } from '../tiles.ts'
import styles from './Tile.module.css'

interface NamePillProps {
  tile: CallTile
  speaking: boolean
  silenced?: string | null
  signal?: ReactNode
}

export function NamePill({ tile, speaking, silenced, signal }: NamePillProps) {
  return (
    <span className={styles.who}>
      {tile.micOff && <MicOff role="img" aria-label="Microphone off" className={classNames('icon xs', styles.off)} />}
      {silenced && (
        <span
          role="img"
          aria-label={silenced}
          title={`${silenced} — right-click the tile to change`}
          className={styles.off}
        >
          <VolumeX className="icon xs" aria-hidden />
        </span>
      )}
      {signal}
      {speaking && <i className={styles.speakingDot} />}
      <span className={styles.name}>
        <span className="cut">{tile.name}</span>
        {tile.isSelf && ' (you)'}
      </span>
    </span>
  )
}

/** Stands in for the picture, and lights the tile in the person's colour. */
export const TileAvatar = ({ tile, size }: { tile: CallTile; size?: number }) => (
  <span className={styles.face} style={styleVariables({ '--face': tile.accent })}>
    <Avatar name={tile.personName} size={size} avatarUrl={tile.avatarUrl} accent={tile.accent} />
  </span>
)
