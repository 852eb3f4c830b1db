import { useEffect } from 'react'
import { createStore, useStore } from '../../../ground/state/store.ts'

/** A call runs or rings on this page, so no note may be recorded. */
const inCall = createStore(false)

export const setInCall = inCall.set
export const useInCall = (): boolean => useStore(inCall)

export function usePublishInCall(flag: boolean): void {
  useEffect(() => setInCall(flag), [flag])
}
