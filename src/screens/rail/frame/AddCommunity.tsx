import LogIn from 'lucide-react/icons/log-in'
import Plus from 'lucide-react/icons/plus'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Menu, MenuItem, usePopover } from '../../../ground/ui/overlay/index.ts'
import styles from './CommunityRail.module.css'

const LABEL = 'Add a community'

export function AddCommunity({ onCreate, onJoin }: { onCreate(): void; onJoin(): void }) {
  const menu = usePopover('menu')
  return (
    <div className={classNames(styles.place, styles.add)}>
      <button type="button" title={LABEL} aria-label={LABEL} {...menu.trigger}>
        <Plus className="icon l" aria-hidden />
      </button>
      <Menu {...menu.popover} placement="right-end" gap={10} aria-label={LABEL}>
        <MenuItem icon={Plus} onSelect={() => onCreate()}>
          Create a community
        </MenuItem>
        <MenuItem icon={LogIn} onSelect={() => onJoin()}>
          Join with a code
        </MenuItem>
      </Menu>
    </div>
  )
}
