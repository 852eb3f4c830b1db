import { useMemo } from 'react'
import { keepDraftMentions, mentionsOfDraft, useDraft } from '../../domains/drafts/index.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { MessageComposer, type MessageComposerProps } from '../composer/index.ts'
import { type AttachConfig, composerMedia } from './media/composer-media.ts'
import { type Readers, useNewReaders } from './new-readers.ts'
import { ReplyBar } from './ReplyBar.tsx'
import type { ThreadScaffold } from './use-thread-scaffold.ts'

export interface ThreadComposerConfig
  extends Pick<MessageComposerProps, 'placeholder' | 'autoFocus' | 'mentionCandidates' | 'slash'> {
  onTyping(isTyping: boolean): void
  attach?: AttachConfig
  secret?: boolean
  /** Whose coming while a line is written has to be told before it goes. */
  readers?: Readers
}

const NO_NEWS: Readers = new Map()
const ORIGINAL_DELETED: Readers = new Map([['original', 'The message that you answer has been deleted.']])

/** The only part of a thread that reads the draft. */
export function ThreadComposer({
  t,
  onTyping,
  attach,
  secret,
  readers = NO_NEWS,
  ...config
}: ThreadComposerConfig & { t: ThreadScaffold }) {
  const [text, setText] = useDraft(t.draftKey, !t.draftInMemory)
  const toast = useToast()
  const { replyingTo, isOriginalDeleted, cancelReply } = t.reply
  const news = useMemo(
    () => new Map([...readers, ...(isOriginalDeleted ? ORIGINAL_DELETED : NO_NEWS)]),
    [readers, isOriginalDeleted],
  )
  const holds = useNewReaders(news, text, t.draftKey)
  return (
    <div className={classNames('group-composer', secret && 'secret-composer')}>
      <MessageComposer
        {...config}
        {...composerMedia(t.media, attach, { send: t.send, holds }, toast)}
        value={text}
        onChange={setText}
        onSubmit={(extra) => holds() || t.send(extra)}
        seedMentions={mentionsOfDraft(t.draftKey)}
        onClose={(mentions) => keepDraftMentions(t.draftKey, mentions)}
        maxLength={t.textCap}
        banner={replyingTo && <ReplyBar {...replyingTo} isOriginalDeleted={isOriginalDeleted} onCancel={cancelReply} />}
        onTypingChange={onTyping}
        onEditLast={t.editNewest}
        focusRef={t.composerFocusRef}
      />
    </div>
  )
}
