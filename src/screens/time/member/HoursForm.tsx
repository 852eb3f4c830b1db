/*
 * Draws the form in which a member changes their hours day by day. The edits, checks and sending
 * live in the editor passed in; the components here keep just the unsent input of their own
 * fields. A day enters the change through the start button, the shorter-day fields, the add row or
 * a make-up offer, and is then drawn as an edited day. Steps that add, turn or drop a day end by
 * calling focusDay, which HoursForm carries out after the next render. The send area exists only
 * while there are edits.
 */
import { type FormEvent, type RefObject, useContext, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { DayBlocks, DayWrite } from '../../../../shared/frames/index.ts'
import { blockEnd, dayBlockMinutes } from '../../../../shared/time/hours/blocks.ts'
import { describeDayRules } from '../../../../shared/time/hours/rule-sets.ts'
import { MAX_SCHEDULE_NOTE_LEN } from '../../../../shared/time/limits.ts'
import { formatMinutes, minutesToHhmm } from '../../../../shared/time/minutes.ts'
import { TIME_REFUSALS } from '../../../../shared/time/refusals.ts'
import {
  type HoursEditor,
  hasDay,
  hoursEditHint,
  hoursSubmitLabel,
  restWarningText,
  SAME_DAY_ASK_WARNING,
  SHORTER_STEPS,
} from '../../../domains/time/index.ts'
import { Button, classNames, Field, StatusLine } from '../../../ground/ui/controls/index.ts'
import { DayEditor, ErrorLine, OfflineNote } from '../common/index.ts'
import { Choice, SelectField } from './Choice.tsx'
import { FootPlace } from './foot-place.ts'
import styles from './hours.module.css'
import { Warning } from './notes.tsx'

/**
 * The const assertion keeps 'end' and 'start' as literal types, so Choice infers exactly the two
 * values that setEnd accepts.
 */
const SHORTER_ENDS = [
  { value: 'end', label: 'Leave early' },
  { value: 'start', label: 'Start late' },
] as const

interface StepProps {
  editor: HoursEditor
  /** Moves the focus to a day of the change once it is drawn; without a day, to the field that adds one. */
  focusDay(day?: string): void
}

/**
 * When the editor gives a reason why this day can't be started, the reason takes the button's
 * place.
 */
function StartDay({ editor, day, focusDay }: StepProps & { day: string }) {
  if (editor.startWhy) return <p className="field-note">{editor.startWhy}</p>
  // addEditDay tells whether the day was taken on. Focus moves only then, since a refused day has
  // no fields to go to.
  return (
    <Button type="button" className={styles.start} onClick={() => editor.addEditDay(day) && focusDay(day)}>
      Change {editor.labelFor(day)}
    </Button>
  )
}

function ShorterDay({ editor, startDay, focusDay }: StepProps & { startDay?: string }) {
  // startDay seeds the field once, on mount; a later change of the prop doesn't move a day the
  // member has already picked.
  const [day, setDay] = useState(startDay ?? editor.todayKey)
  const [end, setEnd] = useState<'start' | 'end'>('end')
  // Held as a number, while a select reports its value as text, hence the Number() on change. Left
  // untouched, the fields ask for 60 minutes off the end of the day.
  const [minutes, setMinutes] = useState(60)
  return (
    <div className={styles.shorter}>
      <Field
        type="date"
        label="Which day"
        min={editor.firstDay}
        max={editor.lastDay}
        value={day}
        onChange={({ target }) => setDay(target.value)}
      />
      <Choice label="Shorter how" options={SHORTER_ENDS} value={end} onPick={setEnd} />
      <SelectField label="By how long" value={minutes} onChange={({ target }) => setMinutes(Number(target.value))}>
        {SHORTER_STEPS.map((step) => (
          <option key={step} value={step}>
            {formatMinutes(step)}
          </option>
        ))}
      </SelectField>
      <Button type="button" onClick={() => editor.applyShorter(day, minutes, end) && focusDay(day)}>
        Make it shorter
      </Button>
    </div>
  )
}

function AddDay({
  editor,
  label,
  field,
  focusDay,
}: StepProps & { label: string; field: RefObject<HTMLInputElement | null> }) {
  // An empty string means no day is picked, and it keeps Add disabled.
  const [day, setDay] = useState('')
  function add(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // A refused day stays in the field so the member can correct it; an accepted one is cleared,
    // ready for the next.
    if (!editor.addEditDay(day)) return
    setDay('')
    focusDay(day)
  }
  return (
    <form className={styles.add} noValidate onSubmit={add}>
      <Field
        ref={field}
        type="date"
        label={label}
        min={editor.firstDay}
        max={editor.lastDay}
        value={day}
        onChange={({ target }) => setDay(target.value)}
      />
      <Button type="submit" disabled={day === ''}>
        Add
      </Button>
    </form>
  )
}

/**
 * An edit whose blocks are null puts the day back to the normal week, so it is drawn as a sentence
 * instead of a day editor. An empty list of blocks is truthy and still gets the editor.
 */
function EditedDay({ editor, edit: { dayKey, blocks }, focusDay }: StepProps & { edit: DayWrite }) {
  const [label, current, rules] = [editor.labelFor(dayKey), editor.effectiveFor(dayKey) ?? [], editor.rulesFor(dayKey)]
  // Measured on the minutes of the current hours, not on the blocks being edited.
  const rulesLine = rules && describeDayRules(rules, dayBlockMinutes(current))
  const action = (text: string, onClick: () => void) => (
    <button type="button" className="link" onClick={onClick}>
      {text}
    </button>
  )
  // Returns the click handler for a switch between edited hours and null. The pressed link is gone
  // after the switch, so the focus is sent back into the same day.
  const turnInto = (hours: DayBlocks | null) => () => {
    editor.setEditBlocks(dayKey, hours)
    focusDay(dayKey)
  }
  // HoursForm finds a day to focus by data-edited-day, so the attribute has to hold the plain
  // dayKey. Removing a day moves the focus to the first day that removeDay returns, or to the add
  // field when it returns none.
  return (
    <div className={styles.day} data-edited-day={dayKey}>
      {blocks ? (
        <DayEditor name={label} blocks={blocks} onChange={(hours) => editor.setEditBlocks(dayKey, hours)} />
      ) : (
        <p className={styles.change}>
          <b>{label}</b> back to normal
        </p>
      )}
      {rulesLine && <p className="field-note">{rulesLine}</p>}
      <div className={styles.links}>
        {!blocks && action('Edit the hours instead', turnInto(current))}
        {blocks && editor.deviationMap.has(dayKey) && action('Revert to my normal week', turnInto(null))}
        {action('Remove this day', () => focusDay(editor.removeDay(dayKey)[0]?.dayKey))}
      </div>
    </div>
  )
}

/**
 * The latest end counts, whatever the order of the blocks: ends at 720 and 1020 minutes give 1020,
 * which is five in the afternoon. It needs at least one block, since Math.max of nothing is
 * -Infinity.
 */
const endOf = (blocks: DayBlocks) => minutesToHhmm(Math.max(...blocks.map(blockEnd)))

/**
 * Each offer already holds the full blocks of its day with the owed time worked in, so taking it
 * writes them as they are, and the "until" time is read from the same blocks.
 */
function MakeUp({ editor, focusDay }: StepProps) {
  if (editor.makeUp.length === 0) return null
  function add(dayKey: string, blocks: DayBlocks) {
    editor.setEditBlocks(dayKey, blocks)
    focusDay(dayKey)
  }
  return (
    <div className={styles.makeUp}>
      Make it up on:
      {editor.makeUp.map(({ dayKey, blocks }) => (
        <Button key={dayKey} type="button" className="small" onClick={() => add(dayKey, blocks)}>
          +{formatMinutes(editor.owed)} on {editor.labelFor(dayKey)}, until {endOf(blocks)}
        </Button>
      ))}
    </div>
  )
}

function Sending({ editor, focusDay }: StepProps) {
  const { longDay, note, ruleErrors } = editor
  // map returns a new array, so the push below doesn't touch the editor's own list.
  const warnings = editor.restWarnings.map((rest) => restWarningText(rest, editor.labelFor))
  if (editor.sameDayAsk) warnings.push(SAME_DAY_ASK_WARNING)
  // Discarding the edits removes this whole area, button included, so focusDay is called without a
  // day and the add field takes the focus.
  function discard() {
    editor.discard()
    focusDay()
  }
  // A surrounding component can provide an element for the buttons, and they are then drawn there
  // through a portal. Without one they follow the form. State and handlers are the same either
  // way.
  const place = useContext(FootPlace)
  const foot = (
    <>
      <ErrorLine>{editor.error ?? editor.shapeError}</ErrorLine>
      <OfflineNote />
      <Button type="button" variant="ghost" onClick={discard}>
        Discard
      </Button>
      <Button type="button" variant="primary" unavailable={!editor.canSubmit} onClick={editor.submit}>
        {hoursSubmitLabel(editor)}
      </Button>
    </>
  )
  // The note field is for changes that have to be asked for, but it stays once something is
  // written, so a note never goes along unseen when the change turns direct. The list of broken
  // rules is aria-hidden because HoursForm repeats the same lines in its unseen StatusLine.
  return (
    <>
      {longDay && <p className="field-note error">{TIME_REFUSALS.dayTooLong(longDay)}</p>}
      {warnings.map((text) => (
        <Warning key={text}>{text}</Warning>
      ))}
      {(!editor.direct || note !== '') && (
        <Field
          label="Why (optional)"
          maxLength={MAX_SCHEDULE_NOTE_LEN}
          value={note}
          onChange={({ target }) => editor.setNote(target.value)}
        />
      )}
      {ruleErrors.length > 0 && (
        <ul className={`field-note error ${styles.broken}`} aria-hidden>
          {ruleErrors.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
      {place ? createPortal(foot, place) : <div className={styles.send}>{foot}</div>}
    </>
  )
}

interface HoursFormProps {
  editor: HoursEditor
  startDay?: string
  shorter?: boolean
  addField: RefObject<HTMLInputElement | null>
}

export function HoursForm({ editor, startDay, shorter, addField }: HoursFormProps) {
  const { edits, isDirty, longDay, net, touched } = editor
  const form = useRef<HTMLDivElement>(null)
  // An object rather than the bare day: each call makes a new one, so asking for the same day
  // twice in a row still runs the effect.
  const [focus, setFocus] = useState<{ day?: string } | null>(null)
  // Waits for the render, because a day that was just added has no element at the moment of the
  // click.
  useEffect(() => {
    if (!focus) return
    // Takes the first input or button inside the day. Without a day the selector looks for
    // "undefined", matches nothing, and the add field gets the focus.
    const ofDay = form.current?.querySelector<HTMLElement>(`[data-edited-day="${focus.day}"] :is(input, button)`)
    const target = ofDay ?? addField.current
    target?.focus()
  }, [focus, addField])
  const step = { editor, focusDay: (day?: string) => setFocus({ day }) }

  // The start button shows until its day is among the edits. The editor's error has one place at a
  // time: beside the send buttons while there are edits, otherwise at the end of the form, where a
  // refused first day would still be explained.
  return (
    <div ref={form} className={styles.form}>
      {!shorter && <p className="field-note">{hoursEditHint(editor)}</p>}
      {startDay && editor.startDayOutsideRules && (
        <Warning>
          {editor.labelFor(startDay)} was planned before your working rules changed and is outside them now — move these
          hours inside the rules.
        </Warning>
      )}
      {startDay && !shorter && !hasDay(edits, startDay) && <StartDay {...step} day={startDay} />}
      {shorter && <ShorterDay {...step} startDay={startDay} />}
      <AddDay {...step} field={addField} label={shorter ? 'Make it up on another day' : 'Add a day'} />
      <StatusLine unseen>
        {[...(longDay ? [TIME_REFUSALS.dayTooLong(longDay)] : []), ...editor.ruleErrors].join(' ')}
      </StatusLine>
      {isDirty && (
        <div className={styles.days}>
          {edits.map((edit) => (
            <EditedDay key={edit.dayKey} {...step} edit={edit} />
          ))}
        </div>
      )}
      <StatusLine className={touched.length > 0 ? classNames(styles.tally, net === 0 && styles.balanced) : undefined}>
        {editor.status}
      </StatusLine>
      <MakeUp {...step} />
      {isDirty ? <Sending {...step} /> : <ErrorLine>{editor.error}</ErrorLine>}
    </div>
  )
}
