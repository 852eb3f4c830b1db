import { useMemo } from 'react'
import { listTimeZones } from '../../../../shared/time/zones.ts'
import { SelectField } from '../member/Choice.tsx'

interface ZoneFieldProps {
  label: string
  /** Empty for none. */
  zone: string
  disabled?: boolean
  onPick(zone: string): void
}

export function ZoneField({ label, zone, disabled, onPick }: ZoneFieldProps) {
  const options = useMemo(() => listTimeZones(zone).map((name) => <option key={name}>{name}</option>), [zone])
  return (
    <SelectField label={label} value={zone} disabled={disabled} onChange={({ target }) => onPick(target.value)}>
      <option value="">Not given</option>
      {options}
    </SelectField>
  )
}
