import { SK, writeText } from '../prefs/index.ts'
import { laterScreen } from '../state/later.ts'

/** On the sign-in screen: requests to start secret chats fresh, which this device can stop without a login. */
export const SignedOutResets = laterScreen<{ serverUrl: string }>()

export const clearSecretLimitsLines = (): void => writeText(SK.secretLimitsLineDismissed, null)
