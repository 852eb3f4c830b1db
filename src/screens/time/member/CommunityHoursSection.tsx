// A member's own working hours: in the settings what was asked and corrected, in the calendar the editor.
import { type ReactNode, useRef } from 'react'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { correctionKey } from '../../../../shared/time/hours/deviation-ranges.ts'
import { dayHoursText } from '../../../../shared/time/minutes.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { type MyHours, useHoursEditor, useMyHours, useNameOf, useTimeApi } from '../../../domains/time/index.ts'
import { focusUnlessWriting } from '../../../ground/ui/overlay/index.ts'
import { SettingsNote, SettingsRetry, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { LoadNote, OwnerOrAbove, useTellDirty } from '../common/index.ts'
import { HoursForm } from './HoursForm.tsx'
import { HoursRequestRow } from './HoursRequestRow.tsx'
import styles from './hours.module.css'

interface OwnProps {
  community: CommunityRecord
  selfId: string
}

interface PanelProps extends OwnProps {
  /**
   * The day the member came from; the form offers it first, and without it just the field that
   * adds a day.
   */
  startDay?: string
  /** The member sets out to make one day shorter. */
  shorter?: boolean
  /** Called when a sent change has landed. */
  onDone?(): void
  onDirtyChange?(dirty: boolean): void
}

/** Draws its children once the hours are held and there is a contract. */
function WithContract({ community, selfId, hours, children }: OwnProps & { hours: MyHours; children: ReactNode }) {
  // Stays undefined while the roster or the owner's entry in it isn't held, so the sentence below
  // has to work without a name.
  const ownerName = useCommunitiesApi((api) => api.communityRosters[community.id]?.[community.ownerId]?.displayName)
  // Readiness is tested before the schedule: until the hours are held, a missing schedule proves
  // nothing, and the member would be told they have no contract while it is still loading.
  if (!hours.hoursReady)
    return (
      <LoadNote
        failed={hours.loadTimedOut}
        loading="Loading…"
        failure="Your working hours did not load."
        onRetry={hours.retryLoad}
      />
    )
  if (hours.hasSchedule) return children
  // The owner is sent to enter the contract themselves; anybody else is told who has to add it.
  return (
    <SettingsNote>
      You do not have a working schedule in this company yet.{' '}
      {selfId === community.ownerId ? (
        'As the owner you can enter your own contract under People › Org chart.'
      ) : (
        <>
          <OwnerOrAbove ownerName={ownerName} what="working hours" />, has to add one before it can be changed.
        </>
      )}
    </SettingsNote>
  )
}

/**
 * The editor hook runs here and not inside WithContract's children, so it keeps running while the
 * load note stands in for the form.
 */
function HoursPanel({ community, selfId, startDay, shorter, onDone, onDirtyChange }: PanelProps) {
  // Shared with HoursForm, which attaches it to the date input of its add row and falls back to it
  // when there is no edited day to focus.
  const addField = useRef<HTMLInputElement>(null)
  // Sending clears the edits and with them the button that was pressed, so the focus needs a new
  // place. It moves before onDone runs, which leaves the last word on focus to the caller.
  function onSettled() {
    focusUnlessWriting(addField.current)
    onDone?.()
  }
  const editor = useHoursEditor(community, selfId, { startDay, shorter, onSettled })

  // Passes the editor's unsaved state up to whoever holds the panel.
  useTellDirty(editor.isDirty, onDirtyChange)

  return (
    <WithContract community={community} selfId={selfId} hours={editor}>
      <HoursForm editor={editor} startDay={startDay} shorter={shorter} addField={addField} />
    </WithContract>
  )
}

/**
 * Without an id React leaves the data-setting-id attribute out, as for the corrections, which have
 * no setting of their own to point at.
 */
function Anchored({ id, title, children }: { id?: string; title: string; children: ReactNode }) {
  return (
    <div data-setting-id={id} className={styles.section}>
      <SettingsSection title={title}>{children}</SettingsSection>
    </div>
  )
}

function HoursSettings({ community, selfId }: OwnProps) {
  const hours = useMyHours(community, selfId)
  const cancelRequest = useTimeApi((api) => api.cancelScheduleRequest)
  const nameOf = useNameOf(community.id, 'Someone')
  const { mine, hoursReady, labelFor } = hours
  // Falls back to an empty list while the hours are loading or when there are no deviations, and
  // an empty list hides the whole corrections section.
  const corrections = (hoursReady && hours.myDeviations?.corrections) || []
  const withdraw = (requestId: string) => cancelRequest(community.id, requestId)

  // The retry under the requests needs hoursReady, because WithContract already offers one while
  // the hours themselves are missing. So the member sees one retry at a time: above for the hours,
  // below for the requests.
  return (
    <>
      <Anchored id="community.myHours" title="Your working hours">
        <WithContract community={community} selfId={selfId} hours={hours}>
          <SettingsNote>
            To change your hours, open the Calendar, choose a day’s working hours and press Change. Moving them between
            days, or leaving early and making it up, is also under Ask for time off.
          </SettingsNote>
        </WithContract>
      </Anchored>
      {corrections.length > 0 && (
        <Anchored title="Corrections to days that already happened">
          <ul className={styles.list}>
            {corrections.map((row) => (
              <li key={correctionKey(row)} className={styles.change}>
                <b>{labelFor(row.dayKey)}</b>{' '}
                <span>
                  was {dayHoursText(row.before)} → now {dayHoursText(row.after)} · <bdi>{nameOf(row.correctedBy)}</bdi>
                </span>
              </li>
            ))}
          </ul>
        </Anchored>
      )}
      <Anchored id="community.hoursRequests" title="What I have asked for">
        {mine?.length ? (
          <ul className={styles.list}>
            {mine.map((request) => (
              <li key={request.id}>
                <HoursRequestRow request={request} labelFor={labelFor} nameOf={nameOf} onCancel={withdraw} />
              </li>
            ))}
          </ul>
        ) : (
          <SettingsNote>{mine ? 'You have not asked for any schedule changes.' : 'Loading…'}</SettingsNote>
        )}
        {hoursReady && !mine && hours.loadTimedOut && (
          <SettingsNote tone="error" action={<SettingsRetry onRetry={hours.retryLoad} />}>
            Some of this did not load, so a list above may be incomplete.
          </SettingsNote>
        )}
      </Anchored>
    </>
  )
}

/**
 * startDay, shorter and the two callbacks matter to the panel alone; the settings read just the
 * community and the member.
 */
export function CommunityHoursSection({
  variant = 'settings',
  ...props
}: PanelProps & { variant?: 'settings' | 'panel' }) {
  // Two components rather than one with a switch inside, so the settings never set up an editor.
  // Changing the variant unmounts the other one and drops the state it held.
  return variant === 'panel' ? <HoursPanel {...props} /> : <HoursSettings {...props} />
}
