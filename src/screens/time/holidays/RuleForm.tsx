/*
 * Edits an existing holiday rule or, without one, adds company days. The draft holds a template
 * recurrence and a company recurrence side by side, and the rule's source decides which one is
 * shown, checked and sent. Each edit resets the write, so an impact is not confirmed for values
 * that have since changed. The write's callback closes the editor, or discards the draft for the
 * next day when there is no onClose.
 */
import type { Ref } from 'react'
import type { HolidayRuleRecord, TemplateRecurrence } from '../../../../shared/frames/index.ts'
import {
  type CompanyDraft,
  companyDraftOf,
  companyRecurrenceOf,
} from '../../../../shared/time/holidays/company-draft.ts'
import { isTemplateRecurrence, recurrenceRefusal } from '../../../../shared/time/holidays/recurrence.ts'
import { whereItFalls } from '../../../../shared/time/holidays/texts.ts'
import { MAX_HOLIDAY_NAME_LEN } from '../../../../shared/time/limits.ts'
import { useHolidayWrite, useWhenChanged } from '../../../domains/time/index.ts'
import { useEdits } from '../../../ground/state/edits.ts'
import { Field, StatusLine } from '../../../ground/ui/controls/index.ts'
import { InlineEditor } from '../common/index.ts'
import { EditorFoot } from './feedback.tsx'
import { CompanyRecurrenceFields, TemplateRecurrencePicker } from './pickers.tsx'

interface RuleDraft {
  name: string
  template: TemplateRecurrence
  company: CompanyDraft
}

/**
 * The half that does not match the stored recurrence gets a default, so both are always filled.
 * Without a rule the name is empty and the company half comes from companyDraftOf(null).
 */
function draftOf(rule: HolidayRuleRecord | undefined): RuleDraft {
  const { name = '', recurrence = { kind: 'every' } } = rule ?? {}
  return isTemplateRecurrence(recurrence)
    ? { name, template: recurrence, company: companyDraftOf(null) }
    : { name, template: { kind: 'every' }, company: companyDraftOf(recurrence) }
}

interface RuleFormProps {
  communityId: string
  calendarId: string
  /** Without one the form adds company days, and stays for the next. */
  rule?: HolidayRuleRecord
  fieldRef?: Ref<HTMLInputElement>
  onClose?(): void
}

export function RuleForm({ communityId, calendarId, rule, fieldRef, onClose }: RuleFormProps) {
  // The two hooks need each other: the write takes discard, and an edit resets the write. The
  // arrow function reads w only when an edit happens, after the next line has set it.
  const { draft, edit, discard } = useEdits(draftOf(rule), () => w.reset())
  const w = useHolidayWrite(communityId, onClose ?? discard)
  // Comparing the JSON text means that a new rule object with the same content does not clear the
  // feedback.
  useWhenChanged(JSON.stringify(rule), w.reset) // the impact on show is that of the rule as it was
  const source = rule?.source ?? 'company'
  const name = draft.name.trim()
  const company = companyRecurrenceOf(draft.company)
  const recurrence = source === 'template' ? draft.template : company
  const refusal = recurrenceRefusal(recurrence, source)
  // Comparing the draft's own fields is enough because kind is one of them: a stored everyN
  // against a draft of never already differs there. For a new rule the name is compared with
  // undefined, so it never counts as unchanged.
  const stored = new Map(Object.entries(rule?.recurrence ?? {}))
  const unchanged =
    name === rule?.name && Object.entries(recurrence).every(([field, value]) => stored.get(field) === value)
  // A new one-time day starts without a date, so the user gets a neutral prompt, not an error.
  // This affects only the status line; the button still goes by refusal.
  const awaitsDate = !rule && company.kind === 'once' && !company.dayKey
  // Without onClose this is undefined, and EditorFoot then draws no Cancel button.
  const cancel = onClose && (() => w.busy || onClose())

  return (
    <InlineEditor label={rule ? `Edit ${rule.name}` : 'Add a company day'} onCancel={cancel}>
      <Field
        ref={fieldRef}
        label={rule ? `Name for ${rule.name}` : 'Name'}
        labelHidden={rule !== undefined}
        placeholder={rule ? undefined : 'Company outing'}
        maxLength={MAX_HOLIDAY_NAME_LEN}
        readOnly={w.busy}
        value={draft.name}
        onChange={({ target }) => edit({ name: target.value })}
      />
      {rule?.source === 'template' ? (
        <TemplateRecurrencePicker
          name={rule.name}
          value={draft.template}
          disabled={w.busy}
          onChange={(template) => edit({ template })}
        />
      ) : (
        <CompanyRecurrenceFields value={draft.company} disabled={w.busy} onChange={(company) => edit({ company })} />
      )}
      <StatusLine tone={refusal && !awaitsDate ? 'error' : undefined}>
        {awaitsDate ? 'Pick a date.' : (refusal ?? (source === 'company' && whereItFalls(company)))}
      </StatusLine>
      <EditorFoot
        w={w}
        label={rule ? 'Save' : 'Add day'}
        disabled={!name || refusal !== null || unchanged}
        onSubmit={() => w.send({ type: 'holiday-rule-set', calendarId, ruleId: rule?.id, name, recurrence })}
        onCancel={cancel}
      />
    </InlineEditor>
  )
}
