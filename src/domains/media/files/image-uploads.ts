// Profile pictures and community icons: ask for a grant, put the image, commit.
import type { Clock } from '../../../../shared/clock.ts'
import { errorText } from '../../../../shared/errors.ts'
import type { ClientFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { Send } from '../../../ground/gateway/slice.ts'
import { createGeneration } from '../sync/generation.ts'
import { createWaiters } from '../sync/waiters.ts'
import { xhrPut } from '../transport/put.ts'
import { OFFLINE_TEXT } from './context.ts'

/** The crop dialog can't be closed during an upload, so an upload must end. */
const PUT_TIMEOUT_MS = 60_000

type Grant = ServerFrameOf<'avatar-upload-grant' | 'community-icon-upload-grant'>

interface Target {
  key: string
  request: { type: 'avatar-upload-request' } | { type: 'community-icon-upload-request'; communityId: string }
  commit: ClientFrame
  failedText: string
}

const AVATAR: Target = {
  key: 'avatar',
  request: { type: 'avatar-upload-request' },
  commit: { type: 'avatar-commit' },
  failedText: 'Avatar upload failed.',
}

const iconOf = (communityId: string): Target => ({
  key: `icon:${communityId}`,
  request: { type: 'community-icon-upload-request', communityId },
  commit: { type: 'community-icon-commit', communityId },
  failedText: 'Community icon upload failed.',
})

export function createImageUploads(send: Send, clock: Clock, put = xhrPut) {
  const grants = createWaiters<Grant | null>(clock, null)
  const signIn = createGeneration()
  const requestIds = new Map<string, string>()
  const lastUploads = new Map<string, Promise<unknown>>()

  async function uploadNow({ key, request, commit, failedText }: Target, image: Blob, hasEnded: () => boolean) {
    if (hasEnded()) throw new Error(failedText)
    const requestId = crypto.randomUUID()
    requestIds.set(key, requestId)
    if (!send({ ...request, size: image.size, mime: image.type || 'image/webp', requestId }))
      throw new Error(OFFLINE_TEXT)
    try {
      const grant = await grants.wait(key)
      if (!grant) throw new Error('no grant')
      await put(grant.url, grant.headers, image, undefined, AbortSignal.timeout(PUT_TIMEOUT_MS))
    } catch (cause) {
      console.warn('[file] picture upload failed:', errorText(cause))
      throw new Error(failedText, { cause })
    }
    if (hasEnded()) throw new Error(failedText)
    send(commit)
  }

  /** One at a time for each target: a commit doesn't say which upload it means. */
  function upload(target: Target, image: Blob): Promise<void> {
    const hasEnded = signIn.watch()
    const run = () => uploadNow(target, image, hasEnded)
    const done = lastUploads.get(target.key)?.then(run, run) ?? run()
    lastUploads.set(target.key, done)
    return done
  }

  return {
    /** The uploads resolve after the commit, and reject with a text for the person. */
    actions: {
      uploadAvatar: (image: Blob) => upload(AVATAR, image),
      uploadCommunityIcon: (communityId: string, image: Blob) => upload(iconOf(communityId), image),
      clearAvatar: () => void send({ type: 'avatar-clear' }),
      clearCommunityIcon: (communityId: string) => void send({ type: 'community-icon-clear', communityId }),
    },
    onGrant(grant: Grant) {
      const { key } = grant.type === 'avatar-upload-grant' ? AVATAR : iconOf(grant.communityId)
      if (grant.requestId === undefined || grant.requestId === requestIds.get(key)) grants.settle(key, grant)
    },
    reset() {
      signIn.next()
      grants.giveUpAll()
      lastUploads.clear()
    },
  }
}
