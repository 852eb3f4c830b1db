import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import LogOut from 'lucide-react/icons/log-out'
import Smile from 'lucide-react/icons/smile'
import UserRound from 'lucide-react/icons/user-round'
import type { UserRecord } from '../../../../shared/frames/index.ts'
import type { ManualStatus, OwnPresence } from '../../../domains/account/index.ts'
import { useCopyFeedback } from '../../../ground/ui/controls/index.ts'
import { PresenceDot, STATUS_LABEL } from '../../../ground/ui/identity/index.ts'
import { MenuChip, MenuChips, MenuItem } from '../../../ground/ui/overlay/index.ts'
import { clearsInHint, expiryFromPreset, STATUS_DURATIONS } from '../status/durations.ts'

const BUSY_PICKER_HINT = 'Mutes message alerts, phone too'

const STATUS_OPTIONS: readonly { value: ManualStatus; hint?: string }[] = [
  { value: 'online' },
  { value: 'away', hint: 'Shown as idle to friends' },
  { value: 'busy', hint: BUSY_PICKER_HINT },
]

export type StatusChoicesProps = Pick<OwnPresence, 'manualStatus' | 'setManualStatus' | 'busyUntil'>

export function StatusChoices({ manualStatus, setManualStatus, busyUntil }: StatusChoicesProps) {
  const isBusy = manualStatus === 'busy'
  const pick = (status: ManualStatus) => {
    const keepsItsEnd = status === 'busy' && isBusy
    if (!keepsItsEnd) setManualStatus(status)
  }

  return (
    <>
      {STATUS_OPTIONS.map(({ value, hint }) => (
        <MenuItem
          key={value}
          lead={<PresenceDot status={value} inline />}
          hint={(value === 'busy' && clearsInHint(busyUntil, Date.now())) || hint}
          checked={value === manualStatus}
          keepOpen={value === 'busy'}
          onSelect={() => pick(value)}
        >
          {STATUS_LABEL[value]}
        </MenuItem>
      ))}
      {isBusy && (
        <MenuChips label="Clear Busy after">
          {STATUS_DURATIONS.map(({ id, short }) => (
            <MenuChip
              key={id}
              checked={id === 'never' && busyUntil === null}
              onSelect={() => setManualStatus('busy', expiryFromPreset(id, Date.now()))}
            >
              {short}
            </MenuChip>
          ))}
        </MenuChips>
      )}
    </>
  )
}

export interface AccountChoicesProps {
  self: UserRecord
  /** Empty without a custom status. */
  statusLabel: string
  onEditStatus(): void
  onEditProfile?(): void
  onLogout(): void
}

export function AccountChoices({ self, statusLabel, onEditStatus, onEditProfile, onLogout }: AccountChoicesProps) {
  const { copied, copy } = useCopyFeedback()
  return (
    <>
      <MenuItem icon={Smile} hint={statusLabel} onSelect={() => onEditStatus()}>
        {statusLabel ? 'Change status' : 'Set a custom status'}
      </MenuItem>
      {onEditProfile && (
        <MenuItem icon={UserRound} onSelect={() => onEditProfile()}>
          Edit profile…
        </MenuItem>
      )}
      <MenuItem icon={copied ? Check : Copy} keepOpen onSelect={() => copy(self.username)}>
        {copied ? 'Copied!' : 'Copy handle'}
      </MenuItem>
      <MenuItem icon={LogOut} danger keepOpen onSelect={() => onLogout()}>
        Sign out
      </MenuItem>
    </>
  )
}
