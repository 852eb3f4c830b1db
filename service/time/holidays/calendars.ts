// The frames of holiday calendars. A write that would re-price approved leave is answered with its impact first.
import type { HolidayChoice, HolidayRecurrence } from '../../../shared/frames/index.ts'
import { isRecord } from '../../../shared/json.ts'
import { PERM } from '../../../shared/permissions.ts'
import type { Asked } from '../../communities/actors.ts'
import { audit } from '../../communities/audit.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { membersOf } from '../../communities/records.ts'
import { flag, id, oneOf, optional, shaped, text } from '../../core/check.ts'
import { type Domain, on } from '../../core/domain.ts'
import { changePeople } from '../changes.ts'
import { list, number, WITH_NONCE } from '../checks.ts'
import { companyToday, confirmToEveryone } from '../company.ts'
import { inCompany } from '../guard.ts'
import { isFollowed } from '../hours/followers.ts'
import { changesPrice, fingerprintOf, storeRepricings, yearImpactsOf } from '../leave/reprice.ts'
import { calendars, settingsOf, updateSettings } from '../records.ts'
import type { TimeAction } from '../rights.ts'
import { countries, isKnownPlace, regionsOf, templateRules } from './countries.ts'
import { deleteRule, type Edit, NO_CALENDAR, NO_PLACE, overrideDay, setCalendar, setRule } from './edits.ts'
import { calendarsFrame, repricingsWith, yearOf } from './years.ts'

const { MANAGE_LEAVE } = PERM

/**
 * What `writing` needs of any write: the nonce to answer under, and the fingerprint of a
 * `holiday-impact` that the asker has seen, absent on a first try.
 */
interface Head {
  nonce: string
  impactFingerprint?: string
}

/** A confirmation that has gone stale is answered with the new impact. */
const writing =
  <Fields extends Head>(
    edit: Edit<Fields>,
    makesDefault: (asked: Fields) => boolean = () => false,
  ): TimeAction<Fields> =>
  (ctx, asker, asked) => {
    // The edit stores nothing, so leaving with its refusal, or later with an impact, needs no
    // undoing.
    const calendar = edit(ctx, asker, asked)
    if (typeof calendar === 'string') return calendar
    const { communityId } = asker
    const held = settingsOf(ctx, asker).defaultCalendarId
    // The first calendar becomes the default unasked. A change to a stored calendar doesn't, even
    // while there is no default.
    const isFirst = held === null && !calendars.find(ctx, asker, calendar.id)
    const defaultCalendarId = isFirst || makesDefault(asked) ? calendar.id : held

    // Priced with the calendar and default as they would become, so this must come before the
    // writes below.
    const repricings = repricingsWith(ctx, calendar, defaultCalendarId)
    const [repriced, fingerprint] = [repricings.filter(changesPrice), fingerprintOf(repricings)]
    // Without a changed price the write goes through at once, whatever fingerprint came along.
    // Otherwise the first press, which has none, gets the impact, and the second must send back
    // exactly the fingerprint computed now.
    if (repriced.length > 0 && asked.impactFingerprint !== fingerprint) {
      // Two requests of one person count as two requests but one of the people.
      const people = new Set(repriced.map(({ before }) => before.userId)).size
      const impact = { requests: repriced.length, people, years: yearImpactsOf(repriced), fingerprint }
      return void asker.reply({ type: 'holiday-impact', communityId, nonce: asked.nonce, ...impact })
    }
    // Everyone is passed on, because `repricingsWith` has looked at the leave of every member too.
    const userIds = membersOf(ctx, communityId).map(({ userId }) => userId)
    changePeople(ctx, asker, userIds, () => {
      calendars.set(ctx, calendar.id, calendar)
      updateSettings(ctx, asker, { defaultCalendarId })
      audit(ctx, asker, 'holiday.calendar', {}, calendar.name)
      // Takes the whole list, not just `repriced`, which served the question of whether to ask
      // first.
      storeRepricings(ctx, asker, repricings)
    })
    // The frame is read back from the stored calendars and settings, so it has to be built after
    // the writes.
    confirmToEveryone(ctx, asker, calendarsFrame(ctx, asker), asked.nonce)
  }

const deleteCalendar: TimeAction<{ calendarId: string; nonce: string }> = (ctx, asker, { calendarId, nonce }) => {
  const [calendar, { defaultCalendarId }] = [calendars.find(ctx, asker, calendarId), settingsOf(ctx, asker)]
  if (!calendar) return NO_CALENDAR
  // Checked before anything is deleted. This path computes no re-pricing, unlike the edits that go
  // through `writing`.
  if (isFollowed(ctx, asker, 'holidayCalendarId', calendarId, defaultCalendarId))
    return 'Contracts still follow this calendar. Move them to another one first.'
  calendars.delete(ctx, calendarId)
  // With the default back at null, the next new calendar becomes the default through `isFirst`.
  if (defaultCalendarId === calendarId) updateSettings(ctx, asker, { defaultCalendarId: null })
  audit(ctx, asker, 'holiday.calendar', {}, `deleted ${calendar.name}`)
  confirmToEveryone(ctx, asker, calendarsFrame(ctx, asker), nonce)
}

const sendPreview: TimeAction<Asked<'holiday-template-preview-req'>> = (ctx, asker, { nonce, country, region }) => {
  const head = { type: 'holiday-template-preview', communityId: asker.communityId, nonce } as const
  // Without a country the answer is the list to choose from; with one, its rules, plus its regions
  // as long as none is chosen.
  if (country === undefined) return void asker.reply({ ...head, countries: countries() })
  if (!isKnownPlace({ country, region })) return NO_PLACE
  const year = yearOf(companyToday(ctx, asker.community))
  // The same two years that `create` reads. Its choices are matched by `templateKey`, and some
  // holidays have another text each year, so other years here could offer keys that match nothing
  // there.
  const rules = templateRules({ country, region }, [year, year + 1])
  asker.reply({ ...head, country, region, regions: region ? undefined : regionsOf(country), rules })
}

const sendCalendars: TimeAction<unknown> = (ctx, asker) => void asker.reply(calendarsFrame(ctx, asker))

/**
 * The fields that each kind must have beside `kind` itself. This looks at shape; the edits ask
 * `recurrenceRefusal` about the rest.
 */
const FIELDS_OF_KIND = new Map<unknown, (value: unknown) => boolean>([
  ['every', shaped({})],
  ['never', shaped({})],
  ['everyN', shaped({ n: number, fromYear: number })],
  ['fixed', shaped({ month: number, day: number })],
  ['nth', shaped({ month: number, weekday: number, n: number })],
  ['once', shaped({ dayKey: id })],
])

/**
 * An unknown kind finds no check, and the `undefined` that results is not `true`, so it is
 * refused.
 */
const recurrence = (value: unknown): value is HolidayRecurrence =>
  isRecord(value) && FIELDS_OF_KIND.get(value.kind)?.(value) === true

const PLACE = { country: optional(id), region: optional(id) }
const WRITE = { ...WITH_NONCE, calendarId: id, impactFingerprint: optional(id) }

/**
 * Spread after `WRITE`, so its optional `calendarId` replaces the required one. In the other
 * order, a frame for a new calendar would fail for want of an id.
 */
const CALENDAR = {
  calendarId: optional(id),
  name: optional(text),
  choices: optional(list(shaped<HolidayChoice>({ templateKey: text, recurrence }))),
  makeDefault: optional(flag),
  markReviewed: optional(flag),
  writeHeldYear: optional(flag),
}

const OVERRIDE = { dayKey: id, action: oneOf('rename', 'remove', 'restore'), name: optional(text) }

/**
 * Of the writes, this one alone can make a calendar that is already stored the default.
 */
const writeCalendar = writing(setCalendar, ({ makeDefault }) => makeDefault === true)

/**
 * Any member may read the calendars; previews and writes need `MANAGE_LEAVE`.
 */
export const holidays: Domain = {
  features: { holidays: true },
  frames: [
    on('holiday-calendars-req', IN_COMMUNITY, inCompany('member', sendCalendars)),
    on('holiday-template-preview-req', { ...WITH_NONCE, ...PLACE }, inCompany(MANAGE_LEAVE, sendPreview)),
    on('holiday-calendar-set', { ...WRITE, ...PLACE, ...CALENDAR }, inCompany(MANAGE_LEAVE, writeCalendar)),
    on('holiday-calendar-delete', { ...WITH_NONCE, calendarId: id }, inCompany(MANAGE_LEAVE, deleteCalendar)),
    on('holiday-day-override', { ...WRITE, ...OVERRIDE }, inCompany(MANAGE_LEAVE, writing(overrideDay))),
    on(
      'holiday-rule-set',
      { ...WRITE, ruleId: optional(id), name: text, recurrence },
      inCompany(MANAGE_LEAVE, writing(setRule)),
    ),
    on('holiday-rule-delete', { ...WRITE, ruleId: id }, inCompany(MANAGE_LEAVE, writing(deleteRule))),
  ],
}
