import Pencil from 'lucide-react/icons/pencil'
import { memo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { formatPositionLine } from '../../../../shared/communities/org-chart.ts'
import { utcDateFormat } from '../../../../shared/days.ts'
import type { RosterMember } from '../../../../shared/frames/index.ts'
import { isCalendarDay } from '../../../../shared/time/calendar-days.ts'
import { classNames, IconButton, styleVariables } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { SettingsChip } from '../../../ground/ui/rows/index.ts'
import { RowAction, RowLine } from '../common/index.ts'
import styles from './org.module.css'

const MAX_INDENTS = 6
const startLabel = utcDateFormat({ day: 'numeric', month: 'short', year: 'numeric' })

interface OrgRowProps {
  member: RosterMember
  depth: number
  isSelf: boolean
  managerName: string | undefined
  noContract: boolean
  isEdited: boolean
  onContract?(userId: string): void
  onEdit?(userId: string, button: HTMLElement): void
}

export const OrgRow = memo(function OrgRow(props: OrgRowProps) {
  const { member, depth, isSelf, managerName, noContract, onContract, onEdit } = props
  const { userId, displayName: name, position } = member
  const startDate = position?.startDate ?? ''
  const role = formatPositionLine(position)
  const started = isCalendarDay(startDate) && `Started ${startLabel(Date.parse(startDate))}`
  const facts = [started, managerName && `Reports to ${isolate(managerName)}`].filter(Boolean).join(' · ')
  return (
    <li
      className={classNames(styles.row, props.isEdited && styles.edited)}
      style={styleVariables({ '--depth': String(Math.min(depth, MAX_INDENTS)) })}
    >
      <RowLine
        lead={
          <Avatar
            name={name}
            size={28}
            avatarUrl={member.avatarUrl}
            accent={resolveAvatarGrad(member.avatarAccent, userId)}
          />
        }
        title={
          <>
            <bdi>{name}</bdi>
            {isSelf && <SettingsChip tone="accent">You</SettingsChip>}
            {depth === 0 && position?.managerId && (
              <SettingsChip title="Their manager is no longer in this community">Not placed</SettingsChip>
            )}
            {noContract && (
              <SettingsChip tone="warn" title="No working hours are recorded for them, so their leave can’t be priced">
                No contract
              </SettingsChip>
            )}
          </>
        }
        meta={
          <>
            {role && (
              <p className={styles.role}>
                <bdi>{role}</bdi>
              </p>
            )}
            {facts}
          </>
        }
      >
        {onContract && (
          <RowAction
            aria-label={`${isSelf ? 'My' : `${name}'s`} contract and working hours`}
            onClick={() => onContract(userId)}
          >
            {isSelf ? 'My contract' : 'Contract'}
          </RowAction>
        )}
        {onEdit && (
          <IconButton
            small
            icon={Pencil}
            label={`Edit ${name}'s position`}
            onClick={(event) => onEdit(userId, event.currentTarget)}
          />
        )}
      </RowLine>
    </li>
  )
})
