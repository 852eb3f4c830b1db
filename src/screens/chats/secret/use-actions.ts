import { useEffect } from 'react'
import type { SendExtra } from '../../../../shared/frames/index.ts'
import { restoreIntoDraft, secretDraftKey } from '../../../domains/drafts/index.ts'
import { type SecretDmController, useSecretDmsApi } from '../../../domains/secret/index.ts'
import { dmFailureLabel } from '../../../ground/chat/send-failures.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useConfirm, useToast } from '../../../ground/ui/feedback/index.ts'
import { useForwardMessage } from '../../../widgets/forwarding/index.ts'
import { useConfirmedDiscard } from '../frame/use-discard.ts'
import { signedAuthor } from './rows.ts'
import type { SecretThreadProps } from './SecretThreadHost.tsx'
import { refusalText, TEXT } from './text.ts'

type Controller = SecretDmController | null

const recordOf = (controller: Controller, peerId: string, id: string | undefined) =>
  controller?.state.byPeer[peerId]?.messages.find((record) => record.id === id)

function editRefusalText(reason: string): string {
  if (reason === 'stale') return `${TEXT.editFailed} The message was edited somewhere else.`
  if (reason === 'secret-held') return `${TEXT.editFailed} The chat changed after you wrote it.`
  return dmFailureLabel(reason, 'Couldn’t save this edit')
}

/** Words that could not go return to the draft, which is never written to disk. */
function useGiveBack({ selfId, friend }: SecretThreadProps) {
  const toast = useToast()
  return useStable((words: string, why: string) => {
    restoreIntoDraft(secretDraftKey(selfId, friend.userId), words, false)
    toast(why, 'error')
  })
}

export function useMessageActions(controller: Controller, props: SecretThreadProps) {
  const { userId: peerId, displayName: name } = props.friend
  const giveBack = useGiveBack(props)
  const hasRefusedEdits = useSecretDmsApi(({ state }) => state?.refusedEdits.some((edit) => edit.peerId === peerId))
  useEffect(() => {
    if (!hasRefusedEdits) return
    for (const { text, reason } of controller?.takeRefusedEdits(peerId) ?? []) giveBack(text, editRefusalText(reason))
  }, [hasRefusedEdits, controller, peerId, giveBack])

  return {
    async onSend(words: string, extra?: SendExtra) {
      const target = recordOf(controller, peerId, extra?.replyToId)
      const [fromUserId, uuid] = [target && signedAuthor(target), target?.secretRow.uuid]
      const reply = fromUserId && uuid ? { replyTo: { fromUserId, uuid } } : undefined
      const refusal = controller ? await controller.send(peerId, words, reply) : 'not-enabled'
      if (refusal) giveBack(words, refusalText(refusal, name))
    },
    async onEdit(messageId: string, words: string) {
      const refusal = await controller?.edit(peerId, messageId, words)
      if (refusal) giveBack(words, refusalText(refusal, name, TEXT.editFailed))
    },
    onTyping: (isTyping: boolean) => controller?.typing(peerId, isTyping),
    onDelete: (messageId: string) => controller?.remove(messageId),
    onReact: (messageId: string, emoji: string, add: boolean) => controller?.react(messageId, emoji, add),
    onPin: (messageId: string, pinned: boolean) => controller?.pin(messageId, pinned),
    onRetryFailedSend: (nonce: string) => controller?.retry(nonce),
    onDiscardFailedSend: useConfirmedDiscard((nonce) => controller?.discard(nonce)),
  }
}

/** Undefined unless both sides allow it. The copy goes as a new plain message that names no source. */
export function useForwardOut(controller: Controller, { friend, self, selfId }: SecretThreadProps) {
  const peerId = friend.userId
  const isAllowed = useSecretDmsApi((api) => api.controller?.forwardOutAllowed(peerId))
  const forwarding = useForwardMessage()
  const confirm = useConfirm()
  if (!isAllowed || !forwarding) return undefined

  return async (messageId: string) => {
    const record = recordOf(controller, peerId, messageId)
    const senderId = record && signedAuthor(record)
    const { confirmTitle: title, confirmBody: body, confirmOk: confirmLabel } = TEXT.forwarding
    if (!senderId || !(await confirm({ title, body, confirmLabel, tone: 'primary' }))) return
    forwarding.open({
      ref: `sdm:${peerId}`,
      messageId,
      body: record.body,
      authorName: senderId === selfId ? (self?.displayName ?? 'You') : friend.displayName,
      attachments: [],
      senderId,
      priorDropped: 0,
      plainCopy: true,
    })
  }
}
