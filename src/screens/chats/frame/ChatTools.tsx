import type { PropsWithChildren } from 'react'
import { HeaderSeparator, ThreadHeaderTools, type ThreadScaffold } from '../../../widgets/thread/index.ts'
import type { ChatProps } from './types.ts'

interface ChatToolsProps extends Pick<ChatProps, 'pins' | 'onPin' | 'onRequestPins'> {
  t: ThreadScaffold
  /** The friend's or the group's id, and their name. */
  muteId: string
  muteLabel: string
}

/** The header's buttons up to the separator. Everyone in a chat may unpin. */
export function ChatTools({
  t,
  muteId,
  muteLabel,
  pins,
  onPin,
  onRequestPins,
  children,
}: PropsWithChildren<ChatToolsProps>) {
  return (
    <>
      <ThreadHeaderTools
        t={t}
        muteConversationId={muteId}
        muteLabel={muteLabel}
        showGallery={t.media.mediaOn}
        pins={onPin && onRequestPins && { records: pins, canUnpin: true, onPin, onRequest: onRequestPins }}
      />
      {children}
      <HeaderSeparator />
    </>
  )
}
