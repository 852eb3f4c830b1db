import { useId, useState } from 'react'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import styles from './CommunityInvitesSection.module.css'

/** Without a value there is no limit. */
type Limits = readonly { label: string; value?: number }[]

/** In seconds. */
const EXPIRY_OPTIONS: Limits = [
  { label: 'Never' },
  { label: '1 day', value: 86_400 },
  { label: '7 days', value: 604_800 },
  { label: '30 days', value: 2_592_000 },
]

const USES_OPTIONS: Limits = [
  { label: 'No limit' },
  { label: '1 use', value: 1 },
  { label: '5 uses', value: 5 },
  { label: '10 uses', value: 10 },
  { label: '25 uses', value: 25 },
]

export function CreateLinkRow({ communityId }: { communityId: string }) {
  const create = useCommunitiesApi((api) => api.createCommunityInvite)
  const [expiresIn, setExpiresIn] = useState<number>()
  const [maxUses, setMaxUses] = useState<number>()
  return (
    <div className={styles.create}>
      <LimitField label="Expires" options={EXPIRY_OPTIONS} value={expiresIn} onChange={setExpiresIn} />
      <LimitField label="Max uses" options={USES_OPTIONS} value={maxUses} onChange={setMaxUses} />
      <Button variant="primary" onClick={() => create(communityId, { expiresIn, maxUses })}>
        Create link
      </Button>
    </div>
  )
}

interface LimitFieldProps {
  label: string
  options: Limits
  value: number | undefined
  onChange(value: number | undefined): void
}

function LimitField({ label, options, value, onChange }: LimitFieldProps) {
  const id = useId()
  return (
    <div className="field">
      <label htmlFor={id}>{label}</label>
      <select
        id={id}
        className="select"
        value={value ?? ''}
        onChange={(event) => onChange(Number(event.target.value) || undefined)}
      >
        {options.map((option) => (
          <option key={option.label} value={option.value ?? ''}>
            {option.label}
          </option>
        ))}
      </select>
    </div>
  )
}
