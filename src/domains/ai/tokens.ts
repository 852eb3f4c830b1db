// The person's tokens and what they did.
import type { AiTokenExpiry, AiTokenRecord, AiTokenSettings, ServerFrame } from '../../../shared/frames/index.ts'
import { type ByKey, withKey } from '../../ground/state/records.ts'
import { ackSent, baseFor, nextSent, type SentSettings, settleSent } from './settings-bridge.ts'
import type { AiCore, AiState, AiTokenReveal } from './state.ts'

const AI_CREATE_TIMEOUT_MS = 8000

/**
 * Keeps what must not reach the store: which panes are open, the unconfirmed settings writes and
 * the create timer. Server frames come in through handle and change the store by patches.
 */
export function createTokens({ clock, send, get, patch }: AiCore) {
  // Decides whether a new secret is shown or its token revoked, and whether the list is requested
  // again after auth-ok.
  let paneWanted = false
  let activityWanted = false
  let sent: ByKey<SentSettings> = {}
  // One counter for all tokens. It is not set back by reset or auth-ok, so an acknowledgement of
  // an old write can't match a newer one.
  let seq = 0
  let cancelTimeout: (() => void) | undefined

  const watch = () => send({ type: 'ai-token-list-req', watch: true })

  // Every end of a create passes here. Without the cancel, the timer would later put 'timeout'
  // over the real outcome.
  function endCreate(outcome: Partial<AiState> = {}) {
    cancelTimeout?.()
    patch({ aiTokenCreating: false, ...outcome })
  }

  function createAiTokenWithExpiry(name: string, expiry: AiTokenExpiry, caps?: number) {
    cancelTimeout?.()
    cancelTimeout = clock.after(AI_CREATE_TIMEOUT_MS, () => endCreate({ aiTokenProblem: 'timeout' }))
    patch({ aiTokenCreating: true, aiTokenProblem: null, aiTokenReveal: null })
    // The frame has no 'never'; an undefined expiry stands for it.
    send({ type: 'ai-token-create', name, expiry: expiry === 'never' ? undefined : expiry, caps })
  }

  // Also runs for an answer that comes after the timeout, where an open pane still gets the secret
  // and the problem is cleared.
  function onCreated({ token, secret }: AiTokenReveal) {
    if (paneWanted) return endCreate({ aiTokenProblem: null, aiTokenReveal: { token, secret } })
    // Nobody will ever see this secret, so the token must not stay valid.
    endCreate()
    send({ type: 'ai-token-revoke', tokenId: token.id })
  }

  const actions = {
    requestAiTokens() {
      paneWanted = true
      watch()
    },
    releaseAiTokens() {
      paneWanted = false
      // Ends the wait, not the request: the server may still create the token, and onCreated then
      // revokes it because paneWanted is false.
      endCreate({ aiTokenProblem: null, aiTokenReveal: null })
    },
    createAiToken: (name: string) => createAiTokenWithExpiry(name, 'never'),
    createAiTokenWithExpiry,
    clearAiTokenReveal: () => patch({ aiTokenReveal: null }),
    revokeAiToken(tokenId: string) {
      patch({ aiTokenProblem: null })
      send({ type: 'ai-token-revoke', tokenId })
    },
    updateAiToken(tokenId: string, settings: AiTokenSettings) {
      seq += 1
      // Recorded before sending, so a second switch flipped right away builds on this write. The
      // monotonic clock keeps the window right when the system time is changed.
      sent = withKey(sent, tokenId, nextSent(sent[tokenId], settings, seq, clock.monotonic()))
      send({ type: 'ai-token-update', tokenId, ...settings, seq })
    },
    /** The settings that the token's next change builds on. */
    aiSettingsBase: (token: AiTokenRecord) =>
      baseFor(sent[token.id], get().aiTokens?.find(({ id }) => id === token.id) ?? token, clock.monotonic()),
    requestAiActivity() {
      activityWanted = true
    },
    releaseAiActivity() {
      // The stop frame goes out only if the activity was requested, so the flag is cleared
      // afterwards.
      if (activityWanted) send({ type: 'ai-activity-req', stop: true })
      activityWanted = false
    },
    deleteAiActivity: (which: { entryId: string } | { tokenId: string }) =>
      send({ type: 'ai-activity-delete', ...which }),
  }

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'auth-ok':
        // Forgets unconfirmed writes, so the settings shown come from the server's record again.
        sent = {}
        return paneWanted ? watch() : undefined
      case 'ai-token-list':
        // Drops writes whose window has passed or whose token is no longer listed; younger ones
        // still override the new list.
        sent = settleSent(sent, frame.tokens, clock.monotonic())
        return patch({ aiTokens: frame.tokens })
      case 'ai-token-updated':
        sent = ackSent(sent, frame.tokenId, frame.seq)
        return
      case 'ai-token-created':
        return onCreated(frame)
      case 'ai-token-error':
        return endCreate({ aiTokenProblem: frame.error })
      case 'ai-activity':
        return patch({ aiActivity: frame.entries })
    }
  }

  function reset() {
    paneWanted = false
    activityWanted = false
    sent = {}
    // A timer left running would write a 'timeout' problem into the state after the reset.
    cancelTimeout?.()
  }

  return { actions, handle, reset }
}
