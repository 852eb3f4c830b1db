import { useEffect } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import type { Slice } from '../../ground/gateway/slice.ts'
import { useLatest, useSameRecord } from '../../ground/state/latest.ts'
import { useOnce, useStore } from '../../ground/state/store.ts'
import { createDmSync } from './dm-sync.ts'
import type { DmSyncOptions, DmsApi } from './types.ts'

export function useDmSync(options: DmSyncOptions): Required<Slice<DmsApi>> {
  const latest = useLatest(options)
  const { state, actions, start, ...slice } = useOnce(() =>
    createDmSync(() => latest.current, { clock: systemClock, random: Math.random }),
  )
  useEffect(start, [start])
  return { ...slice, api: useSameRecord({ ...useStore(state), ...actions }) }
}
