import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { NO_ANSWER, type NonceWrite, type NonceWriteOptions, useNonceWrite } from '../communities/index.ts'
import type { TimeRead } from './freshness.ts'
import { useTimeApi } from './sync.ts'

const NO_ANSWER_CHECK_LIST =
  'No answer from the server yet. It may still have saved — check the list before trying again.'

interface ListWrite extends NonceWrite {
  /** Busy or offline. Company settings never wait for a connection: they would undo a colleague's newer ones. */
  locked: boolean
}

/** A write to a list on the screen. Without an answer the list is read again, so that it shows what the server holds. */
export function useListWrite(list: TimeRead, options: NonceWriteOptions): ListWrite {
  const online = useConnectionApi((api) => api.authed)
  const askTime = useTimeApi((api) => api.askTime)
  const write = useNonceWrite({
    ...options,
    onTimeout() {
      askTime(list, true)
      options.onTimeout?.()
    },
  })
  const error = write.error === NO_ANSWER ? NO_ANSWER_CHECK_LIST : write.error
  return { ...write, error, locked: write.busy || !online }
}
