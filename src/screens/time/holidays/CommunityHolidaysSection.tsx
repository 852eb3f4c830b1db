/*
 * Draws the settings pane for a community's holiday calendars: the list of them, then the days,
 * the rules and the company-day form of the one on show. `useShownCalendar` settles which one that
 * is, and the rows change it. The three lower sections draw through `ofCalendar`, which puts a
 * note in their place when no calendar is on show. The chosen year is held here because both the
 * rows and the days section set it.
 */
import { Fragment, type ReactNode, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityRecord, HolidayCalendarRecord, HolidayPlace } from '../../../../shared/frames/index.ts'
import { MAX_HOLIDAY_RULES_PER_CALENDAR } from '../../../../shared/time/limits.ts'
import { useHolidayCountries, useTimeApi, useTimeReads } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { LoadNote, Note, PaneOfflineNote, Rows, Stack } from '../common/index.ts'
import { CalendarRow } from './CalendarRow.tsx'
import { HolidayDays } from './HolidayDays.tsx'
import { HolidayRules } from './HolidayRules.tsx'
import { NewCalendarForm } from './NewCalendarForm.tsx'
import { RuleForm } from './RuleForm.tsx'

/** The anchors of the settings search. */
const ROWS = {
  calendars: 'community.holidayCalendars',
  days: 'community.holidayDays',
  rules: 'community.holidayRules',
  companyDay: 'community.holidayCompanyDay',
}

export function CommunityHolidaysSection({ community }: { community: CommunityRecord }) {
  const offered = useConnectionApi((api) => api.features.holidays)
  if (offered) return <Holidays communityId={community.id} />
  // The anchors are drawn even without the feature, as empty elements, so that a search result
  // that points to one still has a target. `Holidays` is a component of its own, so its requests
  // aren't made in this case.
  return (
    <SettingsSection
      title="Public holidays"
      hint="This server can’t keep public holidays yet. It will once the server is updated."
    >
      {Object.values(ROWS).map((id) => (
        <div key={id} data-setting-id={id} />
      ))}
    </SettingsSection>
  )
}

/**
 * Falls back to the code while the countries are null or don't list it: code DE with region BY
 * gives "DE · BY" at first, and "Germany · BY" once a list with that name is there.
 */
function countryLabel({ country, region }: HolidayCalendarRecord, countries: readonly HolidayPlace[] | null): string {
  if (!country) return 'Company days only'
  const name = countries?.find(({ code }) => code === country)?.name ?? country
  return region ? `${name} · ${region}` : name
}

function Holidays({ communityId }: { communityId: string }) {
  const reads = useTimeReads([{ type: 'holiday-calendars-req', communityId }], { refresh: true })
  const held = useTimeApi((api) => api.holidayCalendars[communityId])
  const { countries, retry: retryCountries } = useHolidayCountries(communityId)
  // Read once, when the pane mounts. It stays the same if the year turns while the pane is open.
  const [thisYear] = useState(() => new Date().getFullYear())
  const [year, setYear] = useState(thisYear)

  // `held` is undefined until the answer arrives. The lists then default to empty, so that the
  // hook below can run on every render.
  const { calendars = [], days = [], defaultCalendarId } = held ?? {}
  const { calendar, lost, show } = useShownCalendar(calendars, defaultCalendarId)
  const name = calendar && isolate(calendar.name)

  /** Starts afresh when another calendar comes on show. */
  function ofCalendar(draw: (shown: HolidayCalendarRecord) => ReactNode) {
    // Keyed by id and not by record: an update to the same calendar keeps the state of the
    // section, while another calendar drops it.
    if (calendar) return <Fragment key={calendar.id}>{draw(calendar)}</Fragment>
    return <Note>{lost ? `${isolate(lost.name)} was deleted. Pick a calendar.` : 'Add a calendar first.'}</Note>
  }

  // The failure note speaks of the calendars only, but one press asks again for the countries as
  // well.
  function retry() {
    reads.retry()
    retryCountries()
  }

  const rows = calendars.map((row) => (
    <CalendarRow
      key={row.id}
      communityId={communityId}
      calendar={row}
      countryLabel={countryLabel(row, countries)}
      isDefault={row.id === defaultCalendarId}
      isSelected={row === calendar}
      onSelect={(shownYear = year) => {
        // A row that passes no year keeps the one on show. The review notice passes its own, so
        // the days open at the holidays that were added.
        show(row.id)
        setYear(shownYear)
      }}
    />
  ))

  // A calendar that has reached `MAX_HOLIDAY_RULES_PER_CALENDAR` gets a note instead of the
  // company-day form. Missing `rules` count as none.
  return (
    <>
      <PaneOfflineNote />
      <Section
        id={ROWS.calendars}
        title="Holiday calendars"
        hint="Each contract follows one calendar. A contract that names none follows the default."
      >
        {held ? (
          <Stack>
            {rows.length > 0 ? (
              <Rows label="Holiday calendars">{rows}</Rows>
            ) : (
              <Note>No calendars yet. Add one to give your contracts their public holidays.</Note>
            )}
            <NewCalendarForm held={held} countries={countries} onCreated={show} />
          </Stack>
        ) : (
          <LoadNote
            failed={reads.timedOut}
            loading="Loading…"
            failure="The holiday calendars did not load."
            onRetry={retry}
          />
        )}
      </Section>
      <Section
        id={ROWS.days}
        title="Days"
        hint={name && `The holidays on ${name}. Remove or rename one day without changing its rule.`}
      >
        {ofCalendar((calendar) => (
          <HolidayDays {...{ communityId, calendar, days, year, thisYear }} onYear={setYear} />
        ))}
      </Section>
      <Section
        id={ROWS.rules}
        title="Rules"
        hint="Rules decide which days are holidays. Changes apply from today; past days keep their price."
      >
        {ofCalendar((calendar) => (
          <HolidayRules {...{ communityId, calendar }} />
        ))}
      </Section>
      <Section
        id={ROWS.companyDay}
        title="Add a company day"
        hint={name && `A day off your company gives, on ${name}.`}
      >
        {ofCalendar(({ id, rules = [] }) =>
          rules.length < MAX_HOLIDAY_RULES_PER_CALENDAR ? (
            <RuleForm communityId={communityId} calendarId={id} />
          ) : (
            <Note>A calendar can hold at most {MAX_HOLIDAY_RULES_PER_CALENDAR} holidays.</Note>
          ),
        )}
      </Section>
    </>
  )
}

/** At first the default. Then no other takes its place by itself: the next click would change that one's days. */
function useShownCalendar(calendars: readonly HolidayCalendarRecord[], defaultId?: string | null) {
  // `id` is the choice and `known` the last record seen under it. Keeping the record lets a
  // calendar be named after it has gone from the list.
  const [shown, setShown] = useState<{ id: string; known?: HolidayCalendarRecord } | null>(null)
  const withId = (wanted?: string | null) => calendars.find(({ id }) => id === wanted)
  const now = withId(shown?.id)
  const byDefault = withId(defaultId) ?? calendars[0]
  // React allows a component to set its own state while rendering if a condition ends it. This one
  // ends when `known` is the current record, so it relies on the store handing out the same object
  // until something changes.
  if (now && now !== shown?.known) setShown({ id: now.id, known: now })
  // Pins the default as soon as there is a calendar. A later change of the default then doesn't
  // move the view.
  if (!shown && byDefault) setShown({ id: byDefault.id })

  // If the shown calendar A is deleted, `now` is undefined and `lost` is A, so `calendar` stays
  // undefined until the user picks one. An id passed to `show` before its record is in the list
  // has no `known`: it isn't lost, and the default stands in until the record arrives.
  const lost = now ? undefined : shown?.known
  return { calendar: now ?? (lost ? undefined : byDefault), lost, show: (id: string) => setShown({ id }) }
}

/**
 * Gives the section's content a single wide row, whose `id` is the search anchor.
 */
function Section({ id, children, ...head }: { id: string; title: string; hint?: string; children: ReactNode }) {
  return (
    <SettingsSection {...head}>
      <SettingsRow wide id={id} control={children} />
    </SettingsSection>
  )
}
