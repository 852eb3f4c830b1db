import Ellipsis from 'lucide-react/icons/ellipsis'
import Maximize2 from 'lucide-react/icons/maximize-2'
import Minimize2 from 'lucide-react/icons/minimize-2'
import PictureInPicture2 from 'lucide-react/icons/picture-in-picture-2'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { usePopover } from '../../../ground/ui/overlay/index.ts'
import type { CallTile } from '../tiles.ts'
import { useCallView } from '../view.ts'
import styles from './Tile.module.css'
import { TileContextMenu } from './TileContextMenu.tsx'

interface TileButtonsProps {
  tile: CallTile
  showsVideo: boolean
  poppedOut: boolean
  hasMenu: boolean
  isFullscreen: boolean
  onFullscreen(): void
}

export function TileButtons({ tile, showsVideo, poppedOut, hasMenu, isFullscreen, onFullscreen }: TileButtonsProps) {
  const { popout } = useCallView()
  const more = usePopover('menu')
  return (
    <span className={styles.corner}>
      {hasMenu && (
        <IconButton icon={Ellipsis} label={`More options for ${tile.name}`} title="More options" {...more.trigger} />
      )}
      {hasMenu && more.isOpen && (
        <TileContextMenu {...more.popover} placement="bottom-end" tile={tile} onFullscreen={onFullscreen} />
      )}
      {popout.supported && (showsVideo || poppedOut) && (
        <IconButton
          icon={PictureInPicture2}
          label={poppedOut ? 'Close pop-out window' : 'Pop out video into a separate window'}
          title={poppedOut ? 'Close pop-out window' : 'Pop out into a window'}
          onClick={() => void popout.toggle(tile.id, tile.videoTrack, tile.name)}
        />
      )}
      <IconButton
        icon={isFullscreen ? Minimize2 : Maximize2}
        label={isFullscreen ? 'Exit full screen' : 'Full screen'}
        onClick={onFullscreen}
      />
    </span>
  )
}
