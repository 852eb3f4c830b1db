/*
 * Holds the draft of a holiday calendar and turns it into a write. Picking a place clears the
 * rules and asks for that place's template; the answer fills them in, and `choices` pairs each
 * rule with the recurrence picked or its default. Edits pass through `edit`, which also resets the
 * write, so an impact shown for older values can't be confirmed. Once the write is applied, the
 * draft is blank again and the new calendar's id is handed on.
 */
import { useRef, useState } from 'react'
import type {
  HolidayCalendarsFrame,
  HolidayPlace,
  HolidayTemplateRule,
  TemplateRecurrence,
} from '../../../../shared/frames/index.ts'
import { defaultTemplateRecurrence, recurrenceRefusal } from '../../../../shared/time/holidays/recurrence.ts'
import { MAX_HOLIDAY_CALENDAR_NAME_LEN, MAX_HOLIDAY_CALENDARS_PER_COMMUNITY } from '../../../../shared/time/limits.ts'
import { useHolidayWrite } from './use-holiday-write.ts'
import { useTemplateAsk } from './use-templates.ts'

interface CalendarDraft {
  name: string
  /** The name follows the country until one is typed. */
  autoName: boolean
  /** Codes; empty for none, and for the whole country. */
  country: string
  region: string
  regions: readonly HolidayPlace[]
  /** Null until the list of the chosen place has come. Its reader keeps one row for each key. */
  rules: readonly HolidayTemplateRule[] | null
  /** By template key. */
  choices: ReadonlyMap<string, TemplateRecurrence>
  makeDefault: boolean
}

const BLANK: CalendarDraft = {
  name: '',
  autoName: true,
  country: '',
  region: '',
  regions: [],
  rules: null,
  choices: new Map(),
  makeDefault: false,
}

export type NewCalendar = ReturnType<typeof useNewCalendar>

export function useNewCalendar(
  { communityId, calendars, defaultCalendarId }: HolidayCalendarsFrame,
  onCreated: (calendarId: string | undefined) => void,
) {
  const [draft, setDraft] = useState(BLANK)
  const preview = useTemplateAsk(communityId)
  // The calendars as they stood when `create` was last called, against which the new one is found.
  const listedBefore = useRef(calendars)
  const write = useHolidayWrite(communityId, () => {
    preview.cancel()
    setDraft(BLANK)
    // The write brings no id here, so the new calendar is the first one that wasn't listed before.
    // The id is undefined if there is none.
    onCreated(calendars.find(({ id }) => !listedBefore.current.some((known) => known.id === id))?.id)
  })

  function edit(fields: Partial<CalendarDraft>) {
    setDraft((held) => ({ ...held, ...fields }))
    write.reset()
  }

  function load(country: string, region: string) {
    // The old rules and choices belong to another place and go at once, before the answer comes.
    edit({ country, region, rules: null, choices: BLANK.choices })
    if (!country) return preview.cancel()
    // Merges into the draft held when the answer arrives, so a name typed during the wait
    // survives. An answer for a region leaves the list of regions alone; one for a whole country
    // replaces it.
    preview.ask({ country, region }, ({ rules = [], regions = [], region: answered }) =>
      setDraft((held) => ({ ...held, rules, regions: answered ? held.regions : regions })),
    )
  }

  function pickCountry(country: HolidayPlace | undefined) {
    // A name that was blanked counts as automatic again and takes the country's.
    const autoName = draft.autoName || !draft.name.trim()
    const name = autoName ? (country?.name.slice(0, MAX_HOLIDAY_CALENDAR_NAME_LEN) ?? '') : draft.name
    edit({ name, autoName, regions: [] })
    load(country?.code ?? '', '')
  }

  const choiceOf = ({ templateKey, type }: HolidayTemplateRule) =>
    draft.choices.get(templateKey) ?? defaultTemplateRecurrence(type)
  // Rules nobody touched are sent too, with the default of their type.
  const choices = (draft.rules ?? []).map((rule) => ({ templateKey: rule.templateKey, recurrence: choiceOf(rule) }))
  const refusal = choices.map(({ recurrence }) => recurrenceRefusal(recurrence, 'template')).find(Boolean)
  const isFull = calendars.length >= MAX_HOLIDAY_CALENDARS_PER_COMMUNITY

  function create() {
    const { name, country, region, makeDefault } = draft
    // Taken afresh at each press, so a calendar that was added since the form opened isn't
    // mistaken for the new one.
    listedBefore.current = calendars
    // Without a country, the region and choices are left out as well. `makeDefault` goes along
    // only where the community already has a default.
    write.send({
      type: 'holiday-calendar-set',
      name: name.trim(),
      ...(country && { country, region: region || undefined, choices }),
      ...(makeDefault && defaultCalendarId && { makeDefault }),
    })
  }

  return {
    draft,
    write,
    refusal,
    isFull,
    loading: preview.waiting,
    canCreate: draft.name.trim() !== '' && !refusal && !preview.waiting && !isFull,
    edit,
    pickCountry,
    /** Also asks again after a failure. */
    pickRegion: (region: string) => load(draft.country, region),
    choiceOf,
    // The map is copied, not changed in place: a fresh draft shares the one in `BLANK`, and a
    // change there would show up in every later draft.
    choose: (templateKey: string, recurrence: TemplateRecurrence) =>
      edit({ choices: new Map(draft.choices).set(templateKey, recurrence) }),
    create,
  }
}
