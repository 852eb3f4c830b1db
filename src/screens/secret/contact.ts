import { laterScreen } from '../../ground/state/later.ts'

/** On a friend's profile card: the state of their secret chat, and the way into it. */
export const SecretContactRow = laterScreen<{ userId: string; name: string; onOpenChat?(): void }>()
