// The Leave pane of a company's settings.
import { useState } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import { todayKey } from '../../../../shared/days.ts'
import type { CommunityRecord, LeaveTypeRecord } from '../../../../shared/frames/index.ts'
import { isLeaveYear, leaveYearOfDay } from '../../../../shared/time/leave/window.ts'
import { useChannelPerms } from '../../../domains/communities/index.ts'
import { useTimeApi, useTimeReads } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { ErrorLine, PaneOfflineNote } from '../common/index.ts'
import { WorkLimitField } from '../offices/WorkLimitField.tsx'
import { LeaveCarrySettings } from './LeaveCarrySettings.tsx'
import { LeaveEntitlementsTable } from './LeaveEntitlementsTable.tsx'
import { LeaveTypes } from './LeaveTypes.tsx'
import styles from './leave.module.css'
import { OneMemberEntitlement } from './OneMemberEntitlement.tsx'
import { PayrollExport } from './PayrollExport.tsx'
import { PlanAheadField } from './PlanAheadField.tsx'
import { SickRetentionField } from './SickRetentionField.tsx'
import { NOT_A_YEAR, YearField } from './YearField.tsx'

/**
 * Both texts are parts of the hint below: the first opens every variant, the second ends those
 * shown to anyone but the owner.
 */
const OWED = 'How much leave each member is owed for a leave year.'
const ASK_ABOVE = 'ask the owner, or someone above you who manages leave, to set your own.'

/**
 * The owner gets the short text. For others the wording follows listsEveryone, since the full list
 * also shows members they cannot set, while the other view offers only those below them.
 */
function entitlementsHint(isOwner: boolean, listsEveryone: boolean): string {
  if (isOwner) return OWED
  return listsEveryone
    ? `${OWED} Everyone is listed; you can set it for those whose role is below yours — ${ASK_ABOVE}`
    : `${OWED} Only members whose role is below yours are listed — ${ASK_ABOVE}`
}

interface PaneProps {
  community: CommunityRecord
  selfId: string
}

/**
 * The leave year lives here because two parts depend on it: the entitlements and the payroll
 * export, whose hint speaks of the year above.
 */
function EntitlementsSection({
  community,
  selfId,
  types,
}: PaneProps & { types: readonly LeaveTypeRecord[] | undefined }) {
  // Without leaveSetupList members are handled one at a time through OneMemberEntitlement, which
  // also gets setYear, so the export follows the year chosen there as well.
  const { leaveSetupList = false, leavePayroll } = useConnectionApi((api) => api.features)
  // The function form works out today's leave year once, on mount. Later renders keep whatever
  // year the user has set.
  const [year, setYear] = useState(() => leaveYearOfDay(todayKey()))
  // The year can be invalid while it is being typed. The table and the export are mounted only for
  // a valid one, and a message takes their place until then.
  const validYear = isLeaveYear(year)
  // Finds nothing while the types are still undefined, or for an id that is not among them. The
  // table then shows "Leave" as the name and gets undefined for whether the type deducts.
  const typeOf = (typeId: string) => types?.find(({ id }) => id === typeId)

  // Keying the table by year mounts a new one when the year changes, so no state of the old year's
  // table carries over. The export below is keyed the same way. Building this element mounts
  // nothing by itself; that happens only where leaveSetupList places it in the row.
  const table = (
    <>
      <YearField year={year} setYear={setYear} />
      {validYear ? (
        <LeaveEntitlementsTable
          key={year}
          {...{ community, year, selfId }}
          typeName={(typeId) => typeOf(typeId)?.name ?? 'Leave'}
          typeDeducts={(typeId) => typeOf(typeId)?.deductsFromBalance}
        />
      ) : (
        <ErrorLine>{NOT_A_YEAR}</ErrorLine>
      )}
    </>
  )
  return (
    <SettingsSection
      title="Members’ entitlements"
      hint={entitlementsHint(community.ownerId === selfId, leaveSetupList)}
    >
      <SettingsRow
        wide
        id="community.leaveEntitlements"
        control={
          <div className={`${styles.stack} ${styles.roomy}`}>
            {leaveSetupList ? table : <OneMemberEntitlement {...{ community, selfId, year, setYear }} />}
          </div>
        }
      />
      {leavePayroll && (
        <SettingsRow
          id="community.leavePayroll"
          label="Export for payroll"
          hint="A CSV of every member’s leave for the leave year above: entitlement, carried hours, what was taken per leave type, payouts and what is left. Leave only — no sick days. Each export is recorded in the audit log."
          control={
            validYear ? (
              <PayrollExport key={year} community={community} year={year} />
            ) : (
              <p className="field-note">Enter a leave year above.</p>
            )
          }
        />
      )}
    </SettingsSection>
  )
}

function LeavePane({ community, selfId }: PaneProps) {
  const communityId = community.id
  // Each of these features adds its section only when the connection reports it. The limit on
  // remote days needs both workLimits and workLocations, and a community of the company kind as
  // well.
  const { leaveCarry, workLimits, workLocations, sickRetention } = useConnectionApi((api) => api.features)
  // Asking for the leave types and reading them are separate steps: this requests them, and the
  // next line picks them from the time state, where they are undefined until present. LeaveTypes
  // gets both, so it can tell how the request stands, while the entitlements need only the types.
  const reads = useTimeReads([{ type: 'leave-types-req', communityId }])
  const types = useTimeApi((api) => api.leaveTypes[communityId])
  return (
    <>
      <PaneOfflineNote />
      <SettingsSection
        title="Leave types"
        hint="The kinds of absence this company recognises. Switch off Deducts from balance for any kind that should not reduce someone’s balance, such as unpaid or special leave."
      >
        <SettingsRow wide id="community.leaveTypes" control={<LeaveTypes {...{ communityId, types, reads }} />} />
      </SettingsSection>
      {leaveCarry && (
        <SettingsSection title="Year end">
          <LeaveCarrySettings community={community} />
        </SettingsSection>
      )}
      <SettingsSection title="Planning ahead">
        <SettingsRow
          id="community.planAhead"
          label="How far ahead people may plan"
          hint="The furthest ahead anyone here can ask for leave or change their hours, in days."
          control={<PlanAheadField community={community} />}
        />
      </SettingsSection>
      {workLimits && workLocations && isCompanyCommunity(community.kind) && (
        <SettingsSection title="Where people work">
          <SettingsRow
            wide
            id="community.workLimit"
            label="Limit on remote days"
            hint="How many days a week anyone may work away from an office, and which days everyone is at one. A half day counts a half. Warned by default; you can refuse a day that goes over it instead."
            control={<WorkLimitField community={community} />}
          />
        </SettingsSection>
      )}
      {sickRetention && (
        <SettingsSection title="Sick reports">
          <SettingsRow
            id="community.sickRetention"
            label="Keep ended sick reports for"
            hint="After someone is back, their report is kept this long, then deleted. Nothing is deleted while they are off sick again, and a shorter time starts a week after it is saved. Leave balances don’t change."
            control={<SickRetentionField community={community} />}
          />
        </SettingsSection>
      )}
      <EntitlementsSection {...{ community, selfId, types }} />
    </>
  )
}

/**
 * The permission is checked in a component of its own so that LeavePane's hooks, including the
 * request for leave types, do not run for someone who cannot manage leave. Losing the permission
 * while the pane is open unmounts it, along with the year chosen in it.
 */
export function CommunityLeaveSection({ community, selfId }: PaneProps) {
  return useChannelPerms(community.id).canManageLeave ? <LeavePane community={community} selfId={selfId} /> : null
}
