/*
 * Sends a company's working rules under a nonce and takes `workingRulesApplied` as the sign that
 * they arrived. If no answer comes, the rules are read again through `useListWrite`.
 */
import type { WorkingRulesWrite } from '../../../shared/frames/index.ts'
import { useTimeApi } from './sync.ts'
import { useListWrite } from './use-list-write.ts'

export function useWorkingRulesWrite(communityId: string, onApplied?: () => void) {
  const applied = useTimeApi((api) => api.workingRulesApplied[communityId])
  const sendWrite = useTimeApi((api) => api.sendWorkingRulesWrite)
  const { busy, locked, error, start, clearError } = useListWrite(
    { type: 'working-rules-req', communityId },
    { applied, onApplied },
  )
  // While locked it returns true and sends nothing, so true alone doesn't mean that a write began.
  const send = (body: WorkingRulesWrite) =>
    locked || start(body.type, (nonce) => sendWrite({ ...body, communityId, nonce }))
  return { busy, locked, error, send, reset: clearError }
}
