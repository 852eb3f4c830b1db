import { createContext } from 'react'
import { useDomain } from '../../ground/gateway/slice.ts'
import type { DmsApi } from './types.ts'

export const DmsContext = createContext<DmsApi | null>(null)

export const useDmsApi = (): DmsApi => useDomain(DmsContext, 'useDmsApi')
