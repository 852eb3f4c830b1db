import type { Dispatch, ReactNode, SetStateAction } from 'react'
import type { EventAbilities, Fields, Opening } from './fields.ts'
import type { Reading } from './reading.ts'

/** What each section of the form is given. */
export interface SectionProps {
  fields: Fields
  opening: Opening
  reading: Reading
  abilities: EventAbilities
  set(changes: Partial<Fields>): void
  update: Dispatch<SetStateAction<Fields>>
}

interface TickProps {
  checked: boolean
  disabled?: boolean
  onChange(checked: boolean): void
  children: ReactNode
}

export const Tick = ({ checked, disabled, onChange, children }: TickProps) => (
  <label className="check">
    <input type="checkbox" checked={checked} disabled={disabled} onChange={(event) => onChange(event.target.checked)} />
    {children}
  </label>
)

export const Note = ({ id, children }: { id?: string; children: ReactNode }) => (
  <p id={id} className="field-note">
    {children}
  </p>
)
