/*
 * Lists a calendar's holiday rules in two groups split by source: those from the country list,
 * folded by type, and the company's own. Each row switches between a read line and RuleForm, which
 * saves through a write of its own, while the row keeps a separate write for deleting. Company
 * rules can be deleted; for a country rule the row offers only Edit.
 */
import { useState } from 'react'
import type { HolidayCalendarRecord, HolidayRuleRecord } from '../../../../shared/frames/index.ts'
import { describeRecurrence, NOT_PUBLIC_HINT } from '../../../../shared/time/holidays/texts.ts'
import { useHolidayWrite } from '../../../domains/time/index.ts'
import { Note, RowAction, RowLine, Rows, Stack, useConfirmDelete, useInlineEditorFocus } from '../common/index.ts'
import { FoldedRows } from './FoldedRows.tsx'
import { WriteFeedback } from './feedback.tsx'
import { RuleForm } from './RuleForm.tsx'

export function HolidayRules({ communityId, calendar }: { communityId: string; calendar: HolidayCalendarRecord }) {
  // A calendar without rules counts as an empty list: the country heading is left out and the
  // company part shows its note.
  const { rules = [] } = calendar
  const template = rules.filter(({ source }) => source === 'template')
  const company = rules.filter(({ source }) => source === 'company')
  // Both lists render through this function. The key is the rule's id, so an open editor stays
  // with its rule when the order changes.
  const row = (rule: HolidayRuleRecord) => (
    <RuleRow key={rule.id} communityId={communityId} calendarId={calendar.id} rule={rule} />
  )
  return (
    <Stack>
      {template.length > 0 && (
        <>
          <h4>From the country list</h4>
          <FoldedRows label="From the country list" rules={template} typeOf={({ templateType }) => templateType}>
            {row}
          </FoldedRows>
        </>
      )}
      <h4>Company days</h4>
      {company.length > 0 ? <Rows label="Company days">{company.map(row)}</Rows> : <Note>No company days yet.</Note>}
    </Stack>
  )
}

function RuleRow({
  communityId,
  calendarId,
  rule,
}: {
  communityId: string
  calendarId: string
  rule: HolidayRuleRecord
}) {
  // A missing templateType counts as public, so the hint for other days is not shown.
  const { id: ruleId, name, source, templateType = 'public' } = rule
  const [editing, setEditing] = useState(false)
  const { triggerRef, fieldRef } = useInlineEditorFocus(editing)
  // Its feedback is drawn below the row in both states, so an impact or error from deleting stays
  // visible if the editor is opened.
  const deletion = useHolidayWrite(communityId)
  const remove = useConfirmDelete(
    name,
    { body: 'Its days from today on go. Days already past stay as they were.' },
    () => deletion.send({ type: 'holiday-rule-delete', calendarId, ruleId }),
  )
  return (
    <li>
      {editing ? (
        <RuleForm {...{ communityId, calendarId, rule, fieldRef }} onClose={() => setEditing(false)} />
      ) : (
        <RowLine
          title={<bdi>{name}</bdi>}
          meta={
            <>
              {describeRecurrence(rule.recurrence)}
              {source === 'template' && templateType !== 'public' && <p>{NOT_PUBLIC_HINT}</p>}
            </>
          }
        >
          <RowAction ref={triggerRef} aria-label={`Edit ${name}`} onClick={() => setEditing(true)}>
            Edit
          </RowAction>
          {source === 'company' && (
            <RowAction
              variant="ghost-danger"
              aria-label={`Delete ${name}`}
              unavailable={deletion.locked}
              onClick={remove}
            >
              Delete
            </RowAction>
          )}
        </RowLine>
      )}
      <WriteFeedback w={deletion} withActions />
    </li>
  )
}
