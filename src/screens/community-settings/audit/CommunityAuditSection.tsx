import { useId, useState } from 'react'
import {
  AUDIT_ACTIONS,
  type AuditAction,
  auditActionLabel,
  mayReadAuditAction,
} from '../../../../shared/communities/audit.ts'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import type { AuditLogEntry } from '../../../../shared/frames/index.ts'
import { type CommunityRecord, sentenceCase, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { LoadNote } from '../loading/LoadNote.tsx'
import { AuditDays } from './AuditDays.tsx'
import styles from './CommunityAuditSection.module.css'
import { type AuditLog, useAuditLog } from './use-audit-log.ts'

const ALL = ''
const COMPANY_ACTION = /^(leave|schedule|time|sick)\./

const offeredActions = (mask: number, isCompany: boolean) =>
  AUDIT_ACTIONS.filter((action) => mayReadAuditAction(mask, action) && (isCompany || !COMPANY_ACTION.test(action)))

function auditStatus(
  entries: readonly AuditLogEntry[] | undefined,
  timedOut: boolean,
  filtered: boolean,
  more = false,
) {
  if (!entries) return timedOut ? 'Couldn’t load the audit log.' : 'Loading…'
  const count = entries.length
  if (count === 0) {
    return filtered ? 'No entries of this kind in the log.' : 'Nothing has been changed in this community yet.'
  }
  return `Showing ${count} ${count === 1 ? 'entry' : 'entries'}${more ? ', older entries available' : ''}.`
}

export function CommunityAuditSection({ community }: { community: CommunityRecord }) {
  const mask = useCommunitiesApi((api) => api.communityPerms[community.id]?.community ?? 0)
  const actions = offeredActions(mask, isCompanyCommunity(community.kind))
  const [chosen, setChosen] = useState(ALL)
  const filter = actions.find((action) => action === chosen) ?? ALL
  if (filter !== chosen) setChosen(ALL)

  return (
    <SettingsSection
      title="Recent activity"
      hint="Structural changes only — roles, channels, members, invites, bots and settings. Messages are not recorded here."
    >
      <SettingsRow
        id="community.auditLog"
        wide
        control={<FilterField actions={actions} filter={filter} onChange={setChosen} />}
        below={<Log communityId={community.id} filter={filter} />}
      />
    </SettingsSection>
  )
}

interface FilterFieldProps {
  actions: readonly AuditAction[]
  filter: string
  onChange(filter: string): void
}

function FilterField({ actions, filter, onChange }: FilterFieldProps) {
  const id = useId()
  return (
    <div className={`field ${styles.filter}`}>
      <label htmlFor={id}>Show</label>
      <select id={id} className="select" value={filter} onChange={(event) => onChange(event.target.value)}>
        <option value={ALL}>All activity</option>
        {actions.map((action) => (
          <option key={action} value={action}>
            {sentenceCase(auditActionLabel(action))}
          </option>
        ))}
      </select>
    </div>
  )
}

function Log({ communityId, filter }: { communityId: string; filter: string }) {
  const log = useAuditLog(communityId, filter)
  const { pages, timedOut } = log
  const status = auditStatus(pages?.entries, timedOut, filter !== ALL, pages?.more)
  return (
    <>
      <StatusLine unseen>{status}</StatusLine>
      <div className={styles.log} aria-busy={!pages && !timedOut}>
        {pages?.entries.length ? (
          <>
            <AuditDays entries={pages.entries} />
            {pages.more && <OlderEntries log={log} />}
          </>
        ) : (
          <LoadNote failed={timedOut} onRetry={log.retry}>
            {status}
          </LoadNote>
        )}
      </div>
    </>
  )
}

function OlderEntries({ log: { loadingOlder, olderFailed, loadOlder } }: { log: AuditLog }) {
  const offer = olderFailed ? 'Try again' : 'Load older entries'
  return (
    <div className={styles.older}>
      <Button variant="ghost" unavailable={loadingOlder} onClick={loadOlder}>
        {loadingOlder ? 'Loading…' : offer}
      </Button>
      <StatusLine tone="error">{olderFailed && 'Couldn’t load older entries.'}</StatusLine>
    </div>
  )
}
