// Which friends the person's AI can reach, and asking them ahead of time.
import type { AiReachRow, ServerFrame } from '../../../shared/frames/index.ts'
import { withKey, without } from '../../ground/state/records.ts'
import { type AiAskResult, type AiCore, keepKeys, NO_AI } from './state.ts'

const AI_ASK_TIMEOUT_MS = 8000
const AI_ASK_TIMEOUT_TEXT = 'The server didn’t answer. Check your connection and ask again.'

/**
 * Guards both places where an answer meets the list: a row is matched only while its friend can
 * still be asked.
 */
const mayAsk = (row: AiReachRow, userId: string) => row.userId === userId && row.status === 'ask'

export function createReach({ clock, send, get, patch }: AiCore) {
  // True from requestAiReach until a release or reset. While it is false, endAsk stores nothing,
  // so a late answer can't refill state that was just emptied.
  let wanted = false
  /** By friend, the function that cancels the timeout of an ask under way. */
  const asks = new Map<string, () => void>()

  function endAsk(userId: string, result: AiAskResult) {
    // Stops the timer first; otherwise it would fire later and replace a real answer with the
    // timeout refusal.
    asks.get(userId)?.()
    // False when the timeout has already ended this ask and the server's answer comes afterwards.
    // The stored aiAsking set is then left as it is.
    const wasAsking = asks.delete(userId)
    if (!wanted) return
    const { aiReach, aiAsking, aiAskResults } = get()
    // Falsy for a refusal or a list that isn't loaded, in which case the patch below keeps the
    // current aiReach.
    const asked =
      result.outcome === 'asked' && aiReach?.map((row) => (mayAsk(row, userId) ? { userId, status: 'asked' } : row))
    patch({
      aiReach: asked || aiReach,
      aiAsking: wasAsking ? new Set(asks.keys()) : aiAsking,
      aiAskResults: withKey(aiAskResults, userId, result),
    })
  }

  function askAiFriend(toUserId: string) {
    const giveUp = () => endAsk(toUserId, { outcome: 'refused', message: AI_ASK_TIMEOUT_TEXT })
    // Asking the same friend again drops the earlier timer, which would otherwise end the new ask
    // too soon.
    asks.get(toUserId)?.()
    asks.set(toUserId, clock.after(AI_ASK_TIMEOUT_MS, giveUp))
    patch({ aiAsking: new Set(asks.keys()), aiAskResults: without(get().aiAskResults, toUserId) })
    send({ type: 'ai-permission-ask', toUserId })
  }

  function reset() {
    wanted = false
    for (const cancel of asks.values()) cancel()
    asks.clear()
  }

  const actions = {
    askAiFriend,
    requestAiReach() {
      wanted = true
    },
    releaseAiReach() {
      // Must come before reset, which clears the flag that this test reads.
      if (wanted) send({ type: 'ai-reach-req', stop: true })
      reset()
      patch({ aiReach: null, aiAsking: NO_AI.aiAsking, aiAskResults: NO_AI.aiAskResults })
    },
  }

  function handle(frame: ServerFrame) {
    if (frame.type === 'ai-ask-result') {
      endAsk(frame.toUserId, { outcome: frame.outcome, message: frame.message, final: frame.final || undefined })
    } else if (frame.type === 'ai-reach') {
      // A result survives a new list only if its friend is still in it with status 'ask'.
      const aiAskResults = keepKeys(get().aiAskResults, (userId) => frame.friends.some((row) => mayAsk(row, userId)))
      patch({ aiReach: frame.friends, aiAskResults })
    }
  }

  return { actions, handle, reset }
}
