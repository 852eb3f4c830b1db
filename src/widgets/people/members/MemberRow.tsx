import CalendarOff from 'lucide-react/icons/calendar-off'
import Crown from 'lucide-react/icons/crown'
import EllipsisVertical from 'lucide-react/icons/ellipsis-vertical'
import Moon from 'lucide-react/icons/moon'
import { memo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import { formatPositionLine } from '../../../../shared/communities/org-chart.ts'
import type { CommunityRecord, RoleRecord, RosterMember } from '../../../../shared/frames/index.ts'
import { WORK_LOCATION_GLYPH, type WorkLocation, type WorkOffice } from '../../../../shared/time/work-location.ts'
import { absenceShortLabel } from '../../../../shared/time/working-hours.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import {
  Avatar,
  customStatusLabel,
  presenceSubLabel,
  resolveAvatarGrad,
  useActiveStatus,
} from '../../../ground/ui/identity/index.ts'
import { usePopover } from '../../../ground/ui/overlay/index.ts'
import { Emoji } from '../../emoji/index.ts'
import styles from './MemberList.module.css'
import { MemberMenu, type MemberMenuProps } from './MemberMenu.tsx'
import { type Actor, joined, markersOf, nameColorOf, powersOver, rowTooltip } from './row-facts.ts'

interface MemberRowProps extends Actor {
  member: RosterMember
  community: CommunityRecord
  rolesByRank: readonly RoleRecord[]
  presenceLive: boolean
  nowForHours: number
  workNow: WorkLocation | null
  offices: readonly WorkOffice[]
  onOpenProfile(member: RosterMember): void
}

/** One button covers the row and speaks for all that it shows; the menu's button stands beside it. */
export const MemberRow = memo(function MemberRow(props: MemberRowProps) {
  const { member, community, presenceLive } = props
  const { userId, displayName: name } = member
  const isSelf = userId === props.selfId
  const crowned = community.showOwnerCrown === true && userId === community.ownerId
  const position = isCompanyCommunity(community.kind) ? formatPositionLine(member.position) : ''
  const status = useActiveStatus(presenceLive ? member.customStatus : undefined)
  const statusLabel = customStatusLabel(status)
  const { offHours, away, location, text: marker } = markersOf(member, props.nowForHours, props.workNow, props.offices)
  const presence = presenceLive && presenceSubLabel(member.status, member.lastSeen)
  const label = joined(', ', name, position, crowned && 'Owner', isSelf && 'You', presence, statusLabel, marker)
  const dim = offHours || (presenceLive && member.status === 'offline')
  const powers = powersOver(member, props)

  return (
    <div className={classNames('row', dim && 'dim', styles.member)}>
      <button
        type="button"
        className={`bare ${styles.cover}`}
        aria-label={`${label}. View profile`}
        title={rowTooltip(name, statusLabel, marker)}
        onClick={() => props.onOpenProfile(member)}
      />
      <span className={styles.shown} aria-hidden>
        <Avatar
          size={28}
          name={name}
          avatarUrl={member.avatarUrl}
          accent={resolveAvatarGrad(member.avatarAccent, userId)}
          status={presenceLive ? member.status : undefined}
        />
        <span className="lines">
          <span className="line">
            <span className={`name cut ${styles.name}`} style={{ color: nameColorOf(member, props.rolesByRank) }}>
              {name}
            </span>
            {crowned && <Crown className={`icon ${styles.mark}`} />}
            {isSelf && <span className="you">You</span>}
            {offHours && !away && <Moon className={`icon ${styles.mark}`} />}
            {location && <Emoji className={styles.mark} char={WORK_LOCATION_GLYPH[location.kind]} />}
            {away && !isSelf && (
              <span className={styles.away}>
                <CalendarOff className={`icon ${styles.mark}`} />
                {absenceShortLabel(away)}
              </span>
            )}
          </span>
          {position && <span className={`cut ${styles.sub}`}>{position}</span>}
          {status && (
            <span className={`line ${styles.sub}`}>
              {status.emoji && <Emoji className={styles.mark} char={status.emoji} />}
              <span className="cut">{status.text}</span>
            </span>
          )}
        </span>
      </span>
      {Object.values(powers).includes(true) && <ManageButton {...{ member, community, powers }} scope={props.scope} />}
    </div>
  )
})

function ManageButton(props: Omit<MemberMenuProps, 'popover'>) {
  const { member, powers } = props
  const menu = usePopover('menu')
  const label = powers.canSelfAssignRoles ? 'Manage your roles' : `Manage ${isolate(member.displayName)}`
  return (
    <>
      <IconButton {...menu.trigger} small className={styles.manage} icon={EllipsisVertical} label={label} />
      {menu.isOpen && <MemberMenu popover={menu.popover} {...props} />}
    </>
  )
}
