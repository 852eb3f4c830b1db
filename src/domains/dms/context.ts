import { domainContext, selectorHook } from '../../ground/gateway/slice.ts'
import type { DmsApi } from './types.ts'

export const DmsContext = domainContext<DmsApi>('useDmsApi')
export const useDmsApi = selectorHook(DmsContext)
