/*
 * Draws the inside of a leave request: kind and days, part of the day, what each day costs, the
 * balance that would remain, and a note. The pieces keep no state of their own. Fields write
 * through the setters of the shared ask object, and what is shown is read back from it on the next
 * render. AskFields decides which pieces apply, while NoLeaveTypes can stand in for the whole form
 * when there is no kind to choose. Both hand their leave and return callbacks to the settings
 * links, so the caller can act before the settings cover the form.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { plural } from '../../../../shared/text.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { MAX_SCHEDULE_NOTE_LEN } from '../../../../shared/time/limits.ts'
import { formatMinutes, parseHhmm } from '../../../../shared/time/minutes.ts'
import { type AskLeave, type AskPreview, askStripDay, type MyTime } from '../../../domains/time/index.ts'
import { classNames, Field, TimeField } from '../../../ground/ui/controls/index.ts'
import { DayField, endMinuteFrom, OwnerOrAbove, Sentence, SettingsLink, timeInputValue } from '../common/index.ts'
import styles from './ask.module.css'
import { Choice, SelectField } from './Choice.tsx'
import { WarningLine } from './notes.tsx'

const STRIP_DAYS = 14

const PARTS = [
  { value: 'full', label: 'Full day' },
  { value: 'morning', label: 'Morning' },
  { value: 'afternoon', label: 'Afternoon' },
  { value: 'other', label: 'Other times' },
] as const
/**
 * Offered when the request has no presets for morning and afternoon. Typed times still allow a
 * part of the day then.
 */
const PARTS_WITHOUT_PRESETS = PARTS.filter(({ value }) => value === 'full' || value === 'other')

interface AskProps {
  t: MyTime
  ask: AskLeave
}

/**
 * Shared by the pieces that can lead out of the form into the settings.
 */
interface LinkingProps extends AskProps {
  /** Called before a link opens the settings, and when they close again. */
  onLeave(): void
  onReturn?(): void
}

/**
 * A member who manages leave gets a link to add kinds. Anyone else is told who can, since the link
 * would lead to settings they don’t manage.
 */
export function NoLeaveTypes({ t, ask, onLeave, onReturn }: LinkingProps) {
  const link = (
    <SettingsLink
      communityId={t.communityId}
      target={{ tab: 'leave', jump: 'community.leaveTypes' }}
      breadcrumb="Community settings › Time › Leave"
      onBeforeOpen={onLeave}
      onReturn={onReturn}
    >
      Leave settings
    </SettingsLink>
  )
  return (
    <p>
      This company hasn’t defined any kinds of leave yet, so there is nothing to ask for.{' '}
      {ask.managesLeave ? (
        <>You can add them in {link}.</>
      ) : (
        <>
          <OwnerOrAbove ownerName={t.ownerName} what="leave" />, can add them.
        </>
      )}
    </p>
  )
}

/**
 * Tells the member the last day that can be asked for, which is the same day that limits both day
 * fields.
 */
function Horizon({ t, ask, onLeave, onReturn }: LinkingProps) {
  const last = calendarDayLabel(t.pricingTo, t.todayKey)
  // A capped horizon comes from pricing, not from the company’s setting, so this returns before
  // offering a link to that setting.
  if (ask.pricingCapped)
    return <p className="field-note">Leave can be priced here up to {last}. For later days, ask nearer the time.</p>
  const link = (
    <SettingsLink
      communityId={t.communityId}
      target={{ tab: 'leave', jump: 'community.planAhead' }}
      breadcrumb="how far ahead people may plan in Community settings › Time › Leave"
      onBeforeOpen={onLeave}
      onReturn={onReturn}
    >
      how far ahead people may plan
    </SettingsLink>
  )
  return (
    <p className={`field-note ${styles.quiet}`}>
      You can ask for leave up to {last}.{' '}
      {ask.managesLeave ? (
        <>You can change {link}.</>
      ) : (
        <>
          <OwnerOrAbove ownerName={t.ownerName} what="leave" />, decides how far ahead people may plan.
        </>
      )}
    </p>
  )
}

/**
 * The last day can’t be set before the first: with a first day of 10 June, its field starts at 10
 * June. While no first day is chosen, from is empty and both fields start at the earliest allowed
 * day. The kind stays disabled until the kinds are known, so a loading list isn’t taken for an
 * empty one.
 */
function KindAndDays({ t, ask }: AskProps) {
  return (
    <div className={styles.fields}>
      <SelectField
        label="Kind of leave"
        disabled={!ask.typesKnown}
        value={ask.typeId}
        onChange={({ target }) => ask.setTypeId(target.value)}
      >
        <option value="">{ask.typesKnown ? 'Choose…' : 'Loading…'}</option>
        {t.liveTypes.map(({ id, name, deductsFromBalance }) => (
          <option key={id} value={id}>
            {isolate(name) + (deductsFromBalance ? '' : ' (doesn’t use your balance)')}
          </option>
        ))}
      </SelectField>
      <DayField label="First day" min={ask.minDay} max={t.pricingTo} value={ask.from} onChange={ask.setFrom} />
      <DayField label="Last day" min={ask.from || ask.minDay} max={t.pricingTo} value={ask.to} onChange={ask.setTo} />
    </div>
  )
}

/**
 * The two time fields show for every choice but the full day, so a preset also reveals the times
 * it stands for. They are filled from the shown times in the ask object, not from local text.
 */
function PartOfDay({ ask }: { ask: AskLeave }) {
  const { shown } = ask
  function read(end: 'start' | 'end', text: string) {
    // Text that doesn’t parse as a time gives null and is dropped, which leaves the last good
    // minute in place. Midnight parses to 0, so the check has to be against null and not for a
    // falsy value.
    const minute = parseHhmm(text)
    // An end is read in relation to the start, so the same text can mean a different minute there.
    // Without a start, it is measured from 0.
    if (minute !== null) ask.setHours(end, end === 'end' ? endMinuteFrom(minute, shown.startMinute ?? 0) : minute)
  }
  const time = (label: string, end: 'start' | 'end', minute: number | null) => (
    <TimeField
      className={styles.time}
      label={label}
      value={minute === null ? '' : timeInputValue(minute)}
      onTime={(text) => read(end, text)}
    />
  )
  return (
    <div className={styles.part}>
      <Choice
        label="How much of the day"
        options={ask.presets ? PARTS : PARTS_WITHOUT_PRESETS}
        value={ask.shownPart}
        onPick={ask.pickPart}
      />
      {ask.shownPart !== 'full' && (
        <>
          {time('From', 'start', shown.startMinute)}
          {time('Until', 'end', shown.endMinute)}
        </>
      )}
    </div>
  )
}

/**
 * Long requests are cut to the first 14 days and the rest are counted. A strip of 20 days gives
 * more = 6 and a closing line for 6 more days. With 14 or fewer, more is zero or negative and the
 * line is left out.
 */
function DayStrip({ t, ask: { strip, hours } }: AskProps) {
  const more = strip.length - STRIP_DAYS
  return (
    <ol className={styles.strip} aria-label="What each day costs">
      {strip.slice(0, STRIP_DAYS).map((day) => {
        // Takes the chosen hours as well as the day, so the text for a day follows the part picked
        // above.
        const { text, worked, blocked } = askStripDay(day, hours)
        return (
          <li key={day.dayKey} className={classNames(worked && styles.worked, blocked && styles.blocked)}>
            {calendarDayLabel(day.dayKey, t.todayKey)} <b dir="auto">{text}</b>
          </li>
        )
      })}
      {more > 0 && <li className={styles.more}>…and {plural(more, 'more day')}</li>}
    </ol>
  )
}

/**
 * Screen readers skip the arrow and hear “, leaving” in its place. The notes and the small line
 * are keyed by their own text, so two equal lines would clash.
 */
function Preview({ preview: { big, after, notes, small, over } }: { preview: AskPreview }) {
  return (
    <div className={classNames(styles.preview, over && styles.over)}>
      <p className={styles.big}>
        <Sentence parts={big} />
        {after && (
          <>
            <span aria-hidden> → </span>
            <span className="sr">, leaving </span>
            <b>{after.text}</b> {after.approx && <small>{after.approx}</small>}
          </>
        )}
      </p>
      {[...notes, ...(small ? [small] : [])].map((line) => (
        <p key={line}>{line}</p>
      ))}
    </div>
  )
}

export function AskFields(props: LinkingProps) {
  const { t, ask } = props
  // Built on each render, since the labels carry the current carried hours and the year.
  const pots = [
    { value: 'carried', label: `Carried hours first (${formatMinutes(ask.carriedMinutes)})` },
    { value: 'year', label: `${t.year}’s hours first` },
  ] as const
  // The part of the day and the hint that it is for one-day requests exclude each other through
  // offerHours. The hint appears when a span is chosen while a part other than the full day is
  // still picked, which would otherwise vanish without a word. The choice of pot also needs the
  // request to be possible at all.
  return (
    <>
      <div className={styles.group}>
        <KindAndDays t={t} ask={ask} />
        {ask.futureContract && (
          <p className="field-note">
            Your hours start on {calendarDayLabel(ask.minDay, t.todayKey)}, so leave can be asked for from then.
          </p>
        )}
        <Horizon {...props} />
      </div>
      {ask.offerHours && <PartOfDay ask={ask} />}
      {ask.strip.length > 0 && <DayStrip t={t} ask={ask} />}
      {ask.offerPot && ask.ability.state === 'enabled' && (
        <Choice label="Take it from" options={pots} value={ask.pot} onPick={ask.setPot} />
      )}
      {t.spansOn && ask.span && !ask.offerHours && ask.part !== 'full' && (
        <p className="field-note">Part of a day is for one-day requests.</p>
      )}
      {ask.preview && <Preview preview={ask.preview} />}
      <WarningLine className={styles.live} text={ask.live} />
      <Field
        label="Note (optional)"
        hint="Don’t include medical details here."
        placeholder="Anything the approver should know"
        maxLength={MAX_SCHEDULE_NOTE_LEN}
        value={ask.note}
        onChange={({ target }) => ask.setNote(target.value)}
      />
    </>
  )
}
