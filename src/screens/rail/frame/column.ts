// What the rail column and the button that folds it know of each other.
import { createStore } from '../../../ground/state/store.ts'

export const RAIL_COLUMN_ID = 'rail-column'

/** The column shows a call's strip, which folding it away would hide. */
export const columnHasCall = createStore(false)
