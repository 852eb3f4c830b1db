/*
 * Drives the asking for a picture that the server no longer serves. The view's state is the hub:
 * each change of it passes through `onViewChange`, which sets the recheck timer and decides
 * whether pushes count, while answers and pushes come back through `apply`, which either loads or
 * writes the next state. The timer and a reconnect call `load` directly. The caller must call
 * `stop` in the end, since it holds the subscriptions and the timer.
 */
import type { Clock } from '../../../../shared/clock.ts'
import type { MediaRequestState } from '../../../../shared/frames/index.ts'
import type { Store } from '../../../ground/state/store.ts'
import { mediaKeyRecheckDelayMs } from '../attachment-states.ts'
import type { MediaClient } from '../client.ts'
import { mediaRequestStep, type Picture, type PictureState, type PictureView } from './picture.ts'

const REQUESTABLE: readonly PictureState[] = ['expired', 'requested', 'unservable']
const PASSING: readonly PictureState[] = ['loading', 'retrying']

export interface PictureContext {
  media: MediaClient
  /** The same item for the view's life, but its message may get its id later. */
  picture(): Picture
  view: Store<PictureView>
  clock: Clock
}

export const canRequestPicture = (media: MediaClient | null, { conversationRef, messageId }: Picture): boolean =>
  Boolean(media?.canRequest && conversationRef && messageId)

/** Asks for an expired picture to be served again, follows the server's pushes, and checks an open request anew. */
export function followMediaRequest({ media, picture, view, clock }: PictureContext, load: () => void) {
  const { mediaId } = picture().attachment
  let shown = view.get().state
  /** The picture was seen to be gone from the server, so pushes about it count. */
  let armed = false
  let rechecks = 0
  let cancelRecheck: (() => void) | undefined
  let isStopped = false

  // False while an answer is awaited, so a second request, a push or a reconnect can't cut in. The
  // picture is read anew because its message id may have come since.
  const isListening = () => canRequestPicture(media, picture()) && !view.get().asking

  function apply(answer: MediaRequestState) {
    const step = mediaRequestStep(answer)
    if (step === 'load') load()
    else view.update((current) => ({ ...current, state: step }))
  }

  function onViewChange() {
    if (view.get().state === shown) return
    shown = view.get().state
    cancelRecheck?.()
    // A recheck passes through these states on its way back to 'requested'. Leaving `armed` and
    // `rechecks` alone keeps the pushes counting and lets the next delay be the longer one.
    if (PASSING.includes(shown)) return
    armed = REQUESTABLE.includes(shown)
    const delay = shown === 'requested' ? mediaKeyRecheckDelayMs(rechecks++) : null
    if (shown !== 'requested') rechecks = 0
    if (delay !== null) cancelRecheck = clock.after(delay, load)
  }

  function onPush(id: string, answer: MediaRequestState) {
    // 'waiting' is news only to a picture shown as expired or unservable; other answers also count
    // during a load that follows such a state.
    const counts = answer === 'waiting' ? shown === 'expired' || shown === 'unservable' : armed
    if (id === mediaId && counts && isListening()) apply(answer)
  }

  function onReconnect() {
    if (shown !== 'requested' || !isListening()) return
    // Takes back the step that the pending recheck had used: with `rechecks` at 2 it becomes 1, so
    // the return to 'requested' waits as long as before.
    rechecks = Math.max(0, rechecks - 1)
    load()
  }

  async function request() {
    const { conversationRef, messageId } = picture()
    if (!messageId || !isListening()) return
    view.update((current) => ({ ...current, asking: true }))
    const answer = await media.requestMedia(conversationRef, messageId, mediaId).catch(() => 'retry' as const)
    if (isStopped) return
    view.update((current) => ({ ...current, asking: false }))
    // The picture may have come another way meanwhile.
    if (shown !== 'ready') apply(answer)
  }

  const stops = [view.subscribe(onViewChange), media.onRequestState(onPush), media.onReconnect(onReconnect)]
  function stop() {
    isStopped = true
    cancelRecheck?.()
    for (const end of stops) end()
  }
  return { request, stop }
}
