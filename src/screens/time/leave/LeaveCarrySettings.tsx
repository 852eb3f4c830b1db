// What becomes of leave that is left at the end of a year. Every change writes the whole policy.
import { useState } from 'react'
import type { CommunityRecord, LeaveCarryPolicy } from '../../../../shared/frames/index.ts'
import {
  DEFAULT_LEAVE_CARRY_POLICY,
  expiryMonthsOf,
  extraExpiryMonthsOf,
  sameLeaveCarryPolicy,
} from '../../../../shared/time/leave/carry-policy.ts'
import { LEAVE_CARRY_CAP_MAX_MINUTES } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { FAILED, useConfirmedWrite, useTimeApi, useWhenChanged } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRow } from '../../../ground/ui/rows/index.ts'
import { HoursField, useFollowedText, useOnline } from '../common/index.ts'
import {
  capHint,
  EXPIRY_OPTIONS,
  expiryHint,
  expiryLabel,
  extraExpiryHint,
  extraExpiryLabel,
  extraExpiryOptions,
  parseCap,
} from './carry-choices.ts'
import { hoursText } from './entitlement-edit.ts'
import { InlineForm } from './InlineForm.tsx'
import styles from './leave.module.css'

const CARRY_OFF = 'Nothing carries while carry-over is off.'

type Change = Partial<LeaveCarryPolicy>

function useCarryPolicy({ id, leaveCarry }: CommunityRecord) {
  const setLeaveCarryPolicy = useTimeApi((api) => api.setLeaveCarryPolicy)
  const stored = leaveCarry ?? DEFAULT_LEAVE_CARRY_POLICY
  const [capOpen, setCapOpen] = useState(stored.capMinutes !== null)
  const followCap = () => setCapOpen(stored.capMinutes !== null)
  const write = useConfirmedWrite({
    frameType: 'leave-carry-policy-set',
    ref: id,
    current: leaveCarry,
    // A frame without the term for extra hours leaves the stored one alone.
    send: ({ policy, change }: { policy: LeaveCarryPolicy; change: Change }) =>
      setLeaveCarryPolicy(id, { ...policy, extraExpiryMonths: change.extraExpiryMonths }),
    landed: (now, { policy }) => Boolean(now && sameLeaveCarryPolicy(now, policy)),
    onFailed: followCap,
  })
  useWhenChanged(stored.capMinutes, followCap)
  useWhenChanged(JSON.stringify(stored), write.clear)

  function change(change: Change) {
    const policy = { ...stored, ...change }
    if (!sameLeaveCarryPolicy(policy, stored)) write.start({ policy, change })
  }
  return { stored, write, change, capOpen, setCapOpen }
}

function CapRow({
  carry: { stored, write, change, capOpen, setCapOpen },
}: {
  carry: ReturnType<typeof useCarryPolicy>
}) {
  const { enabled, capMinutes: cap } = stored
  const [text, setText] = useFollowedText(hoursText(cap))
  const [minutes, online] = [parseCap(text), useOnline()]
  const open = write.busy ? cap !== null || capOpen : capOpen
  const invalid = open && enabled && text.trim() !== '' && minutes === null

  function pick(limited: boolean) {
    if (write.locked) return
    setCapOpen(limited)
    if (!limited) change({ capMinutes: null })
  }
  return (
    <SettingsRow
      id="community.leaveCarryCap"
      label="Limit how much carries"
      hint={enabled ? capHint(cap) : CARRY_OFF}
      disabled={!enabled}
      control={
        <div className={styles.trailing}>
          <InlineForm onSave={() => minutes !== null && change({ capMinutes: minutes })}>
            <select
              className="select"
              aria-label="Carry-over limit"
              disabled={!enabled || !online}
              value={open ? 'cap' : 'none'}
              onChange={({ target }) => pick(target.value === 'cap')}
            >
              <option value="none">No limit</option>
              <option value="cap">At most…</option>
            </select>
            {open && enabled && (
              <>
                <HoursField
                  label="Most hours that carry"
                  aria-invalid={invalid || undefined}
                  value={text}
                  onChange={setText}
                />
                <Button type="submit" unavailable={write.locked || minutes === null || minutes === cap}>
                  Save
                </Button>
              </>
            )}
          </InlineForm>
          <StatusLine tone="error">
            {invalid && `Enter a number of hours from 0 to ${formatMinutes(LEAVE_CARRY_CAP_MAX_MINUTES)}.`}
          </StatusLine>
        </div>
      }
    />
  )
}

interface TermSelectProps {
  label: string
  months: number | null
  options: readonly number[]
  labelOf(months: number): string
  disabled: boolean
  onPick(months: number | null): void
}

function TermSelect({ label, months, options, labelOf, disabled, onPick }: TermSelectProps) {
  return (
    <select
      className={`select ${styles.term}`}
      aria-label={label}
      disabled={disabled}
      value={months ?? ''}
      onChange={({ target }) => onPick(target.value === '' ? null : Number(target.value))}
    >
      <option value="">Never</option>
      {options.map((option) => (
        <option key={option} value={option}>
          {labelOf(option)}
        </option>
      ))}
    </select>
  )
}

export function LeaveCarrySettings({ community }: { community: CommunityRecord }) {
  const { leavePayouts, leaveBuckets } = useConnectionApi((api) => api.features)
  const carry = useCarryPolicy(community)
  const { stored, write, change } = carry
  const { enabled } = stored
  const [shown, online] = [write.target?.policy ?? stored, useOnline()]
  const inert = !enabled || !online
  return (
    <>
      <SettingsRow
        id="community.leaveCarry"
        label="Carry leftover leave into the next year"
        hint="On 1 January, in each person’s own time zone, what they have left moves into a separate “carried” pot beside the new year’s entitlement. A change applies from the next year end, never to a year that has already rolled over."
        checked={enabled}
        disabled={!online}
        onChange={(enabled) => change({ enabled })}
      />
      <SettingsRow
        id="community.leaveCarryDeficit"
        label="Carry a negative balance too"
        hint="Someone who ended the year over starts the next one that much lower. Off: going over is forgiven at the year end."
        checked={stored.deficit}
        disabled={inert}
        onChange={(deficit) => change({ deficit })}
      />
      <CapRow carry={carry} />
      {leavePayouts && (
        <SettingsRow
          id="community.leaveCarryExpiry"
          label="Let carried hours expire"
          hint={enabled ? expiryHint(expiryMonthsOf(stored)) : CARRY_OFF}
          disabled={!enabled}
          control={
            <div className={styles.trailing}>
              <TermSelect
                label="When carried hours expire"
                months={expiryMonthsOf(shown)}
                options={EXPIRY_OPTIONS}
                labelOf={expiryLabel}
                disabled={inert}
                onPick={(expiryMonths) => change({ expiryMonths })}
              />
              {leaveBuckets && (
                <p className="field-note">
                  This applies to statutory hours, and to every hour of an entitlement that is not split.
                </p>
              )}
            </div>
          }
        />
      )}
      {leaveBuckets && (
        <SettingsRow
          id="community.leaveCarryExtraExpiry"
          label="Extra hours expire"
          hint={enabled ? extraExpiryHint(extraExpiryMonthsOf(stored)) : CARRY_OFF}
          disabled={!enabled}
          control={
            <TermSelect
              label="When extra hours expire"
              months={extraExpiryMonthsOf(shown)}
              options={extraExpiryOptions(extraExpiryMonthsOf(stored))}
              labelOf={extraExpiryLabel}
              disabled={inert}
              onPick={(extraExpiryMonths) => change({ extraExpiryMonths })}
            />
          }
        />
      )}
      <div role="status" className={`live-region ${styles.outcome}`}>
        {write.status === 'failed' && <SettingsNote tone="error">{FAILED}</SettingsNote>}
        {write.busy && <SettingsNote>Saving…</SettingsNote>}
      </div>
    </>
  )
}
