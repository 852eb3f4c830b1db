import { SK, writeText } from '../../ground/prefs/index.ts'

export const clearSecretLimitsLines = (): void => writeText(SK.secretLimitsLineDismissed, null)
