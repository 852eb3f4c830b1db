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

const ONLY_THE_KNOWN: Readers = new Map()

/** The only part of a thread that reads the draft. */
export function ThreadComposer({
  t,
  onTyping,
  attach,
  secret,
  readers = ONLY_THE_KNOWN,
  ...config
}: ThreadComposerConfig & { t: ThreadScaffold }) {
  const [text, setText] = useDraft(t.draftKey, !t.draftInMemory)
  const toast = useToast()
  const { replyingTo, cancelReply } = t.reply
  const holds = useNewReaders(readers, text)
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
        banner={replyingTo && <ReplyBar {...replyingTo} onCancel={cancelReply} />}
        onTypingChange={onTyping}
        onEditLast={t.editNewest}
        focusRef={t.composerFocusRef}
      />
    </div>
  )
}
