import { useLasting } from '../state/lasting.ts'
import { useConnectionApi } from './connection-context.ts'

/** For a change that the queue holds. */
export const WAITS_OFFLINE = 'You’re offline. This will be sent when you’re connected again.'

const WAITING_FOR_CONNECTION_MS = 5000

/** Whether the connection has been down for so long that "sending" is no longer the truth. */
export function useWaitingForConnection(): boolean {
  const offline = useConnectionApi(({ authed }) => !authed)
  return useLasting(offline, WAITING_FOR_CONNECTION_MS)
}
