// The working rules that a contract follows, and its own core times.
import { useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CoreOverrides, DayBlocks, WorkingRuleSet, WorkingRulesFrame } from '../../../../shared/frames/index.ts'
import type { ContractDraft } from '../../../../shared/time/hours/contracts.ts'
import { planBreaksRules } from '../../../../shared/time/hours/placement.ts'
import { rulesForContract } from '../../../../shared/time/hours/rule-sets.ts'
import { DAY_NAMES, WEEK_DISPLAY_ORDER } from '../../../../shared/time/hours/weeks.ts'
import { formatDayBlocks } from '../../../../shared/time/minutes.ts'
import { companyDefault, runsOf } from '../../../domains/time/index.ts'
import { DayEditor } from '../common/index.ts'
import { SelectField } from '../member/Choice.tsx'
import styles from './contracts.module.css'

/**
 * Minute 570 of the day is 9:30, so this block runs from 9:30 to 9:45. It is used where the rule
 * set has no times to start from.
 */
const FIRST_CORE_TIME: DayBlocks = [{ startMinute: 570, minutes: 15 }]

/**
 * The override has three meanings: null follows the rule set, an empty list means no core time on
 * that day, and a filled list replaces the set's times.
 */
interface CoreDayProps {
  day: string
  ofSet: DayBlocks
  override: DayBlocks | null
  onChange(override: DayBlocks | null): void
}

function CoreDay({ day, ofSet, override, onChange }: CoreDayProps) {
  // "Other times" stays chosen while its last block is being replaced.
  const [pickedCustom, setPickedCustom] = useState(false)
  // An empty override counts as custom only while `pickedCustom` is true; otherwise it reads as
  // "No core time". A null override is never custom, so the day falls back to following the rules
  // even if "Other times" was picked before.
  const custom = override && (pickedCustom || override.length > 0) ? override : null
  function pick(choice: string) {
    setPickedCustom(choice === 'custom')
    // Starts from the set's own times, so that they can be adjusted. An empty list would be stored
    // as no core time, hence the fallback block.
    if (choice === 'custom') onChange(ofSet.length > 0 ? ofSet : FIRST_CORE_TIME)
    else onChange(choice === 'none' ? [] : null)
  }
  // Matters only when there are no custom times. An empty list is truthy, so it gives "none", and
  // only null gives "follow".
  const withoutTimes = override ? 'none' : 'follow'
  return (
    <div className={styles.coreDay}>
      <SelectField label={day} value={custom ? 'custom' : withoutTimes} onChange={({ target }) => pick(target.value)}>
        <option value="follow">Follow the rules ({formatDayBlocks(ofSet) || 'none'})</option>
        <option value="none">No core time</option>
        <option value="custom">Other times</option>
      </SelectField>
      {custom && (
        <DayEditor
          name={`${day} core time`}
          blocks={custom}
          onChange={(blocks) => {
            // Needed for days that came with stored times, where nothing was picked yet. Without
            // it, removing the last block would switch the select to "No core time" and take the
            // editor away.
            setPickedCustom(true)
            onChange(blocks)
          }}
        />
      )}
    </div>
  )
}

/**
 * Checks the draft's week against the set together with the contract's own core times. It only
 * warns: nothing here holds the save back.
 */
function RuleBreaks({ draft, set }: { draft: ContractDraft; set: WorkingRuleSet }) {
  const runs = runsOf(planBreaksRules(draft.blocks, set, draft.core))
  if (runs.length === 0) return null
  return (
    <div className={`note warn ${styles.preview}`}>
      <b>This week does not fit {isolate(set.name)}. It saves anyway; the rules bind what people plan themselves.</b>
      <ul>
        {runs.map(({ days, reason }) => (
          <li key={days}>
            {days}: {reason}
          </li>
        ))}
      </ul>
    </div>
  )
}

interface ContractRulesFieldsProps {
  /** With what it inherits. */
  draft: ContractDraft
  frame: WorkingRulesFrame
  /**
   * Takes both values each time, so a change to one has to hand the other back unchanged. Choosing
   * another rule set thus keeps the core times already set for this contract.
   */
  onChange(rules: string, core: CoreOverrides): void
}

export function ContractRulesFields({ draft, frame, onChange }: ContractRulesFieldsProps) {
  const { rules, core } = draft
  // An empty `rules` becomes null, which asks for the company's default. If no set is found, the
  // core times and the warning are left out; an id that is not in the frame still gets its own
  // option, so the select can show it.
  const [set, defaultSet] = [rulesForContract(rules || null, frame), rulesForContract(null, frame)]
  return (
    <>
      <SelectField label="Working rules" value={rules} onChange={({ target }) => onChange(target.value, core)}>
        <option value="">{defaultSet ? companyDefault(defaultSet.name) : 'None (every change is asked for)'}</option>
        {rules && !set && <option value={rules}>A rule set not loaded here</option>}
        {frame.sets.map(({ id, name, flex }) => (
          <option key={id} value={id}>
            {flex ? `${isolate(name)} (flexible)` : name}
          </option>
        ))}
      </SelectField>
      {set && (
        <fieldset className={styles.core}>
          <legend>Core times for this contract</legend>
          <div className={styles.days}>
            {WEEK_DISPLAY_ORDER.map((weekday) => (
              <CoreDay
                key={weekday}
                day={DAY_NAMES[weekday] ?? ''}
                ofSet={set.core[weekday] ?? []}
                override={core[weekday] ?? null}
                onChange={(override) => onChange(rules, core.with(weekday, override))}
              />
            ))}
          </div>
          <RuleBreaks draft={draft} set={set} />
        </fieldset>
      )}
    </>
  )
}
