import { useRef } from 'react'
import type { SendExtra } from '../../../shared/frames/index.ts'
import { readDraft, takeDraft } from '../../domains/drafts/index.ts'
import { useLatest, useStable } from '../../ground/state/latest.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import type { ThreadMedia } from './media/use-thread-media.ts'
import type { ReplyTo } from './use-reply-to.ts'

export interface SendOptions {
  draftKey: string
  /** The draft is never written to the disk. */
  draftInMemory?: boolean
  /** `payload` is absent when it would be empty. */
  onSend(body: string, payload?: SendExtra): void
}

/**
 * Sends the draft with what is staged, and leaves the field to the next message, which can go once the upload has ended.
 * After a failed or cancelled upload the words and the reply are back. `staging` is a note on its way into the tray.
 */
export function useSend(options: SendOptions, media: ThreadMedia, reply: ReplyTo, showNewest: () => void) {
  const toast = useToast()
  const latest = useLatest(options)
  const uploading = useRef(false)

  async function uploadOnce(staging?: Promise<boolean>) {
    uploading.current = true
    try {
      if (staging && !(await staging)) return null
      return await media.upload()
    } finally {
      uploading.current = false
    }
  }

  return useStable(async ({ mentions }: Pick<SendExtra, 'mentions'> = {}, staging?: Promise<boolean>) => {
    const { draftKey, draftInMemory } = options
    const { mediaOn, mediaComposer: tray } = media
    if (mediaOn && tray.preparing) return void toast('Still preparing attachments — try again in a moment.', 'info')
    const body = readDraft(draftKey, !draftInMemory).trim()
    const hasItems = staging !== undefined || (mediaOn && tray.readyPrepared().length > 0)
    if (!body && !hasItems) return
    // Words that went now would arrive before the attachments that were sent first.
    if (uploading.current || media.mediaSending)
      return void toast('Still sending the last attachments — try again in a moment.', 'info')

    const target = reply.takeReply()
    const settleDraft = takeDraft(draftKey, mentions, !draftInMemory)
    showNewest() // not after the upload: by then the person may be reading elsewhere in the thread
    let isSent = false
    try {
      const uploaded = hasItems ? await uploadOnce(staging) : {}
      if (!uploaded) return reply.restoreReply(target)
      const payload = { ...(mentions?.length && { mentions }), ...(target && { replyToId: target.id }), ...uploaded }
      latest.current.onSend(body, Object.keys(payload).length > 0 ? payload : undefined)
      isSent = true
    } finally {
      settleDraft(isSent)
    }
  })
}
