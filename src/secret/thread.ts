import { laterScreen } from '../state/later.ts'
import type { DmThreadHostProps } from '../threads/index.ts'

export const SecretThreadHost = laterScreen<Omit<DmThreadHostProps, 'secret' | 'getFiles' | 'onAddPeople'>>()
