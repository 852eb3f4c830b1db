import type { SyntheticEvent } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { DayBlocks, WorkingRuleSet } from '../../../../shared/frames/index.ts'
import { workingRulesRefusal } from '../../../../shared/time/hours/rule-sets.ts'
import { DAY_NAMES, WEEK_DISPLAY_ORDER } from '../../../../shared/time/hours/weeks.ts'
import {
  MAX_WORKING_RULE_BLOCKS_PER_DAY,
  MAX_WORKING_RULES_NAME_LEN,
  MINUTES_PER_DAY,
} from '../../../../shared/time/limits.ts'
import { useWorkingRulesWrite } from '../../../domains/time/index.ts'
import { useEdits } from '../../../ground/state/edits.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { Check, DayEditor, ErrorLine, FieldLine, InlineEditor, Note, StickyActions } from '../common/index.ts'
import styles from './rules.module.css'
import { bodyOf, draftOf, NEW_RULES, nameRefusal, type TypedLimit, type WeekDraft } from './rules-draft.ts'

interface RulesEditorProps {
  communityId: string
  sets: readonly WorkingRuleSet[]
  /** As it was when the editor opened. Absent for a new set. */
  edited?: WorkingRuleSet
  onDone(): void
}

export function RulesEditor({ communityId, sets, edited, onDone }: RulesEditorProps) {
  const live = sets.find(({ id }) => id === edited?.id)
  const stored = live ?? edited ?? NEW_RULES
  const { busy, locked, error, send, reset } = useWorkingRulesWrite(communityId, onDone)
  const { draft, edit } = useEdits(draftOf(stored), reset)
  const allowed = useEdits<WeekDraft<DayBlocks | null>>(stored.window, reset)
  const core = useEdits<WeekDraft<DayBlocks>>(stored.core, reset)
  const body = bodyOf(draft, allowed.draft, core.draft)
  // A new set is listed a moment before its editor closes.
  const others = busy ? [] : sets.filter((set) => set !== live)
  const refusal = workingRulesRefusal(body) ?? nameRefusal(body.name, others)
  const label = live ? 'Save' : 'Add rule set'

  return (
    <InlineEditor label={edited ? `Edit ${edited.name}` : 'New rule set'}>
      <ErrorLine>
        {edited &&
          !live &&
          `Someone deleted ${isolate(edited.name)} while you were editing it. Saving adds it as a new set.`}
      </ErrorLine>
      <Field
        autoFocus
        label="Name"
        placeholder="Flex 4h a day"
        maxLength={MAX_WORKING_RULES_NAME_LEN}
        value={draft.name}
        onChange={({ target }) => edit({ name: target.value })}
      />
      <Check checked={draft.flex} onChange={(flex) => edit({ flex })}>
        Flexible — people place their own hours within the day, without asking
      </Check>
      <FieldLine>
        <LimitField
          label="Most blocks in a day"
          max={MAX_WORKING_RULE_BLOCKS_PER_DAY}
          limit={draft.maxBlocks}
          onChange={(maxBlocks) => edit({ maxBlocks })}
        />
        <LimitField
          label="Shortest block (minutes)"
          max={MINUTES_PER_DAY}
          limit={draft.minBlock}
          onChange={(minBlock) => edit({ minBlock })}
        />
      </FieldLine>
      <h4>Each day</h4>
      {WEEK_DISPLAY_ORDER.map((weekday) => (
        <DayRules
          key={weekday}
          name={DAY_NAMES[weekday]}
          allowed={allowed.draft[weekday] ?? null}
          core={core.draft[weekday] ?? []}
          onAllowed={(blocks) => allowed.edit({ [weekday]: blocks })}
          onCore={(blocks) => core.edit({ [weekday]: blocks })}
        />
      ))}
      <ErrorLine>{error}</ErrorLine>
      <StickyActions refusal={refusal} answer={error}>
        <Button type="button" variant="ghost" unavailable={busy} onClick={onDone}>
          Cancel
        </Button>
        <Button
          type="button"
          variant="primary"
          disabled={!busy && (refusal !== null || !body.name)}
          unavailable={locked}
          loading={busy}
          title={body.name ? undefined : 'Give the set a name.'}
          onClick={() => send({ type: 'working-rules-set', rulesId: live?.id, ...body })}
        >
          {busy ? 'Saving…' : label}
        </Button>
      </StickyActions>
    </InlineEditor>
  )
}

interface LimitFieldProps {
  label: string
  max: number
  limit: TypedLimit
  onChange(limit: TypedLimit): void
}

function LimitField({ limit, onChange, ...field }: LimitFieldProps) {
  const read = ({ currentTarget: { value, validity } }: SyntheticEvent<HTMLInputElement>) =>
    onChange({ text: value, bad: validity.badInput })
  // From empty to bad and back the value stays the same, and React reports no change.
  return (
    <Field type="number" min={1} placeholder="No limit" value={limit.text} onChange={read} onInput={read} {...field} />
  )
}

interface DayRulesProps {
  name?: string
  allowed: DayBlocks | null
  core: DayBlocks
  onAllowed(blocks: DayBlocks | null): void
  onCore(blocks: DayBlocks): void
}

function DayRules({ name, allowed, core, onAllowed, onCore }: DayRulesProps) {
  return (
    <fieldset className={styles.day} aria-label={name}>
      <div className={styles.head}>
        <b>{name}</b>
        <Check checked={allowed !== null} onChange={(on) => onAllowed(on ? [] : null)}>
          Only at set hours
        </Check>
      </div>
      <div>
        {allowed && <DayEditor name={`${name} allowed hours`} blocks={allowed} onChange={onAllowed} />}
        {allowed?.length === 0 && <Note>No hours on {name}.</Note>}
      </div>
      <DayEditor name={`${name} core time`} blocks={core} onChange={onCore} />
    </fieldset>
  )
}
