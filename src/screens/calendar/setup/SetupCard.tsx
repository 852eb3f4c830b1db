/*
 * Shows those who manage leave what is still missing before a company can use its calendar.
 * useSetup gathers the leave types, holiday calendars and members' state, and setupItems turns
 * them into rows. Of these, the countable ones decide the progress and whether the card appears at
 * all. Each row opens the matching page of the community settings when something is there to open
 * it. Counts that have not arrived stay undefined and are never treated as done.
 */
import Circle from 'lucide-react/icons/circle'
import CircleCheck from 'lucide-react/icons/circle-check'
import X from 'lucide-react/icons/x'
import { useId, useSyncExternalStore } from 'react'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { DEFAULT_LEAVE_CARRY_POLICY } from '../../../../shared/time/leave/carry-policy.ts'
import { SCHEDULE_HORIZON_DEFAULT_DAYS } from '../../../../shared/time/limits.ts'
import {
  canOpenCommunitySettings,
  openCommunitySettings,
  subscribeCommunitySettingsOpeners,
  useChannelPerms,
} from '../../../domains/communities/index.ts'
import { useLeaveSetupList, useTimeApi, useTimeReads } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { countableItems, SETUP_TARGETS, type SetupItem, setupItems } from './items.ts'
import styles from './SetupCard.module.css'

const FRESH_HINT =
  'Add your kinds of leave, then everyone’s working hours and their leave for the year. People can ask for time off once theirs are in.'

interface SetupCardProps {
  community: CommunityRecord
  onHide(): void
}

/**
 * The permission is checked outside the checklist, so its hooks and reads run only for those who
 * can act on them.
 */
export const SetupCard = (props: SetupCardProps) =>
  useChannelPerms(props.community.id).canManageLeave && <Checklist {...props} />

function useSetup(community: CommunityRecord) {
  const communityId = community.id
  const features = useConnectionApi((api) => api.features)
  const leaveYear = useOnce(() => String(new Date().getFullYear()))
  // Compared with true, so a feature that the connection does not mention counts as off.
  const [listReadable, holidaysOn] = [features.leaveSetupList === true, features.holidays === true]
  const list = useLeaveSetupList(community, leaveYear, listReadable)
  useTimeReads([holidaysOn && { type: 'holiday-calendars-req', communityId }])
  // Undefined means not read yet, and 0 means that there are none. Archived leave types do not
  // count: of three with one archived, 2 remain.
  const counts = useTimeApi((api) => ({
    typeCount: api.leaveTypes[communityId]?.filter(({ archivedAt }) => archivedAt === undefined).length,
    calendarCount: api.holidayCalendars[communityId]?.calendars.length,
  }))
  // The carry policy is passed only where the feature exists. A community without a policy of its
  // own then gets the default one.
  const items = setupItems({
    ...{ ...counts, leaveYear, holidaysOn },
    members: list.rows,
    horizonDays: community.scheduleHorizonDays ?? SCHEDULE_HORIZON_DEFAULT_DAYS,
    carry: features.leaveCarry ? (community.leaveCarry ?? DEFAULT_LEAVE_CARRY_POLICY) : undefined,
  })
  // Fresh needs the list of members and not one contract in it, so a single contract is enough for
  // the usual heading. Until the rows arrive this is not true, and the card says Finish setting
  // up.
  const isFresh = !counts.typeCount && list.rows?.every(({ hasContract }) => !hasContract)
  return { items, counted: countableItems(items, listReadable), isFresh, list }
}

function Checklist({ community, onHide }: SetupCardProps) {
  const { items, counted, isFresh, list } = useSetup(community)
  // Whether the settings can be opened may change while the card is shown, so it is subscribed to.
  // The snapshot is a boolean, which compares by value and causes no needless renders.
  const canOpen = useSyncExternalStore(subscribeCommunitySettingsOpeners, () => canOpenCommunitySettings(community.id))
  const titleId = useId()
  // Only true counts. An item still undefined keeps the card open.
  const done = counted.filter((item) => item.done).length
  // With nothing to count, 0 equals 0 and the card stays away as well.
  if (done === counted.length) return null

  return (
    <section className={styles.card} aria-labelledby={titleId}>
      <header>
        <h2 id={titleId}>{isFresh ? 'Set this company up' : 'Finish setting up'}</h2>
        <span className="field-note num grow">{!isFresh && `${done} of ${counted.length}`}</span>
        <IconButton small icon={X} label="Hide setup until next time" title="Hide until next time" onClick={onHide} />
      </header>
      {isFresh && <p className="field-note">{FRESH_HINT}</p>}
      <ul>
        {items.map((item) => (
          <li key={item.key}>
            <Row
              item={item}
              onOpen={canOpen ? () => openCommunitySettings(community.id, SETUP_TARGETS[item.key]) : undefined}
            />
          </li>
        ))}
      </ul>
      {list.timedOut && !list.rows && (
        <p className="field-note error" role="alert">
          Couldn’t check who is set up.{' '}
          <button type="button" className="link" onClick={list.retry}>
            Retry
          </button>
        </p>
      )}
    </section>
  )
}

function Row({ item: { key, label, done }, onOpen }: { item: SetupItem; onOpen?(): void }) {
  // The horizon row only informs: it gets no mark and no spoken status.
  const isTask = key !== 'horizon'
  const Mark = done ? CircleCheck : Circle
  // While done is undefined the row takes neither style, so it does not claim a state that is not
  // known.
  const className = classNames(styles.row, done === false && styles.toDo, done && styles.done)
  const content = (
    <>
      {isTask && <Mark className="icon s" aria-hidden />}
      <span>{label}</span>
      {isTask && done !== undefined && <span className="sr">{done ? ' — done' : ' — to do'}</span>}
    </>
  )
  // With nothing to open the row is plain text, so there is no button that does nothing.
  if (!onOpen) return <p className={className}>{content}</p>
  return (
    <button type="button" className={className} onClick={onOpen}>
      {content}
    </button>
  )
}
