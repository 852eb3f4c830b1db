import { laterScreen } from '../../ground/state/later.ts'
import type { DmThreadHostProps } from './dm/DmThreadHost.tsx'

export const SecretThreadHost =
  laterScreen<Omit<DmThreadHostProps, 'secret' | 'compact' | 'getFiles' | 'onAddPeople'>>()
