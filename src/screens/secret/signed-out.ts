import { laterScreen } from '../../ground/state/later.ts'

/** On the sign-in screen: requests to start secret chats fresh, which this device can stop without a login. */
export const SignedOutResets = laterScreen<{ serverUrl: string }>()
