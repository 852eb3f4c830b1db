import { SK, writeText } from '../../ground/prefs/index.ts'

export const clearSecretLimitsLines = (): void => void writeText(SK.secretLimitsLineDismissed, null)
