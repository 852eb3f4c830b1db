// What the rail column and the button that folds it know of each other.
import { useEffect } from 'react'
import { createHolds } from '../../../ground/state/holds.ts'
import { useStore } from '../../../ground/state/store.ts'

export const RAIL_COLUMN_ID = 'rail-column'

const callStrips = createHolds()

/** Says that the column shows a call's strip, which folding it away would hide. */
export function useHoldColumnCall(holds: boolean): void {
  useEffect(() => (holds ? callStrips.hold() : undefined), [holds])
}

export const useColumnHasCall = (): boolean => useStore(callStrips.held)
