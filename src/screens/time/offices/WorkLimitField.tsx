import { useState } from 'react'
import type { CommunityRecord, WorkLimit } from '../../../../shared/frames/index.ts'
import { WEEK_DISPLAY_ORDER, WEEKDAY_NAMES } from '../../../../shared/time/hours/weeks.ts'
import { WORK_LIMIT_MAX_REMOTE_DAYS } from '../../../../shared/time/limits.ts'
import { normalizeWorkLimit, workLimitSummary } from '../../../../shared/time/places/policy.ts'
import { useNonceWrite } from '../../../domains/communities/index.ts'
import { useWorkLocationsApi } from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { Check, ErrorLine, Stack, useOnline } from '../common/index.ts'
import { Choice, SelectField } from '../member/Choice.tsx'
import styles from './WorkLimitField.module.css'

const NO_LIMIT: WorkLimit = { maxRemoteDays: null, officeWeekdays: [], block: false }
const MAX_OPTIONS = Array.from({ length: WORK_LIMIT_MAX_REMOTE_DAYS + 1 }, (_, days) => days)
const MODE_OPTIONS = [
  { value: 'warn', label: 'Warn them' },
  { value: 'block', label: 'Don’t allow it' },
] as const

const sameLimit = (a: WorkLimit | null, b: WorkLimit | null) =>
  JSON.stringify(normalizeWorkLimit(a)) === JSON.stringify(normalizeWorkLimit(b))

function describeLimit(limit: WorkLimit | null): string {
  if (!limit) return 'No limit: anyone can work from anywhere on any day.'
  const effect = limit.block ? 'a day that goes over it can’t be saved' : 'people are warned, and can still save'
  return `${workLimitSummary(limit)} — ${effect}.`
}

function useLimitForm({ id, workLimit }: CommunityRecord) {
  const setWorkLimit = useWorkLocationsApi((api) => api.setWorkLimit)
  const online = useOnline()
  const stored = workLimit ?? NO_LIMIT
  const [form, setForm] = useState({ fields: stored, seed: stored, saved: false })
  const [asked, setAsked] = useState<WorkLimit | null>(null)
  const write = useNonceWrite({
    confirmed: sameLimit(stored, asked),
    onApplied: () => setForm({ ...form, seed: stored, saved: true }),
  })
  // Someone else's change shows, unless it would overwrite an edit.
  if (!write.busy && !sameLimit(stored, form.seed) && sameLimit(form.fields, form.seed))
    setForm({ fields: stored, seed: stored, saved: false })

  const draft = normalizeWorkLimit(form.fields)
  const unchanged = sameLimit(draft, stored)
  return {
    fields: form.fields,
    write,
    blocked: unchanged || write.busy || !online,
    line: form.saved && unchanged ? 'Saved.' : describeLimit(draft),
    edit(fields: Partial<WorkLimit>) {
      setForm({ ...form, fields: { ...form.fields, ...fields }, saved: false })
      write.clearError()
    },
    save() {
      setAsked(draft)
      write.start('work-limit-set', (nonce) => setWorkLimit(id, draft, nonce))
    },
  }
}

export function WorkLimitField({ community }: { community: CommunityRecord }) {
  const { fields, write, blocked, line, edit, save } = useLimitForm(community)
  const { maxRemoteDays, officeWeekdays, block } = fields
  const setOfficeDay = (weekday: number, on: boolean) =>
    edit({ officeWeekdays: on ? [...officeWeekdays, weekday] : officeWeekdays.filter((other) => other !== weekday) })
  return (
    <Stack>
      <div className={styles.limit}>
        <SelectField
          label="Remote days a week, at most"
          value={maxRemoteDays ?? ''}
          onChange={({ target: { value } }) => edit({ maxRemoteDays: value ? Number(value) : null })}
        >
          <option value="">No limit</option>
          {MAX_OPTIONS.map((days) => (
            <option key={days}>{days}</option>
          ))}
        </SelectField>
        <fieldset className={styles.days}>
          <legend>Office days</legend>
          {WEEK_DISPLAY_ORDER.map((weekday) => (
            <Check
              key={weekday}
              aria-label={WEEKDAY_NAMES[weekday]}
              checked={officeWeekdays.includes(weekday)}
              onChange={(on) => setOfficeDay(weekday, on)}
            >
              {WEEKDAY_NAMES[weekday].slice(0, 3)}
            </Check>
          ))}
        </fieldset>
        <Choice
          label="When someone goes over it"
          options={MODE_OPTIONS}
          value={block ? 'block' : 'warn'}
          onPick={(mode) => edit({ block: mode === 'block' })}
        />
        <Button type="button" unavailable={blocked} loading={write.busy} onClick={save}>
          {write.busy ? 'Saving…' : 'Save'}
        </Button>
      </div>
      <StatusLine>{!write.error && line}</StatusLine>
      <ErrorLine>{write.error}</ErrorLine>
    </Stack>
  )
}
