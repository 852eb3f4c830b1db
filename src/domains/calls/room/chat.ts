// The room's own chat. A line shows only when the relay delivers it, one's own too.
import type { Clock } from '../../../../shared/clock.ts'
import { patched } from '../../../ground/state/records.ts'
import { type Source, withActions } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { ShowToast } from '../../../ground/ui/feedback/index.ts'
import type { ChatFrame, MeshConnection } from '../mesh/index.ts'

export interface CallChatLine {
  id: number
  kind: 'chat' | 'system'
  text: string
  ts: number
  name?: string
  self?: boolean
}

interface ChatState {
  messages: readonly CallChatLine[]
  /**
   * What the person chose. It stays true while the panel is squeezed, so the panel returns by
   * itself when there is room.
   */
  chatOpen: boolean
  /** The call screen has no room for the panel, which stays open but hidden. */
  panelSqueezed: boolean
  /**
   * Follows from the two fields above, and is set only together with them in `withPanel`.
   */
  chatVisible: boolean
  unread: number
  typingNames: readonly string[]
}

export interface CallChatApi extends ChatState {
  toggleChat(): void
  setPanelSqueezed(squeezed: boolean): void
  /** False when it could not be sent: the person is told, and the composer keeps the text. */
  sendChat(text: string): boolean
  sendTyping(isTyping: boolean): void
}

const EMPTY: ChatState = {
  messages: [],
  chatOpen: false,
  panelSqueezed: false,
  chatVisible: false,
  unread: 0,
  typingNames: [],
}
/** Far more than people write in a call. */
const MAX_KEPT_CHARS = 2_000_000
const LINE_CHARS = 100 // what a line takes besides its text
const NOT_SENT = "Not sent — the call isn't connected. Try again in a moment."

/**
 * Adds up from the newest line backwards. The line that passes the limit goes, with all before it.
 * With a limit of 250 and three unnamed lines of 20 characters, each counts 120: the sums are 120,
 * 240 and 360, so the oldest goes. If all fit, the index is -1 and the slice keeps everything.
 */
function newestWithin(maxChars: number, lines: readonly CallChatLine[]) {
  let chars = 0
  const lastToGo = lines.findLastIndex(({ text, name = '' }) => {
    chars += text.length + name.length + LINE_CHARS
    return chars > maxChars
  })
  return lines.slice(lastToGo + 1)
}

/**
 * Both panel switches go through here, so that visibility and the unread count cannot drift apart.
 * Opening a squeezed panel shows nothing and therefore keeps the count.
 */
function withPanel(state: ChatState, changes: Partial<ChatState>): ChatState {
  const { chatOpen, panelSqueezed, unread } = { ...state, ...changes }
  const chatVisible = chatOpen && !panelSqueezed
  return patched(state, { ...changes, chatVisible, unread: chatVisible ? 0 : unread })
}

export function createChat(mesh: () => MeshConnection | null, clock: Clock, toast: ShowToast) {
  const store = createStore(EMPTY)
  const typing = new Map<string, string>()
  // Not set back by `reset`, so an id is never used twice within one chat.
  let lastId = 0

  const addMessage = (line: Omit<CallChatLine, 'id'>) =>
    store.update((state) => ({
      ...state,
      messages: newestWithin(MAX_KEPT_CHARS, [...state.messages, { ...line, id: ++lastId }]),
      unread: state.chatVisible ? 0 : state.unread + 1,
    }))

  // The names stand in the order in which people began to type.
  const publishTyping = () => store.update((state) => ({ ...state, typingNames: [...typing.values()] }))

  // Someone who was not typing changes nothing, so no update goes out.
  function removeTyping(id: string) {
    if (typing.delete(id)) publishTyping()
  }

  const api: Source<CallChatApi> = withActions(store, {
    toggleChat: () => store.update((state) => withPanel(state, { chatOpen: !state.chatOpen })),
    setPanelSqueezed: (panelSqueezed: boolean) => store.update((state) => withPanel(state, { panelSqueezed })),
    sendChat(text: string) {
      // No mesh and a refused send end alike, with the toast and false. Nothing is added to the
      // list here.
      if (mesh()?.sendChat(text)) return true
      toast(NOT_SENT, 'warn', { key: 'call-chat-not-sent' })
      return false
    },
    sendTyping: (isTyping: boolean) => void mesh()?.sendTyping(isTyping),
  })

  return {
    api,
    removeTyping,
    addSystemLine: (text: string) => addMessage({ kind: 'system', text, ts: clock.now() }),
    onChat: ({ name, text, ts }: ChatFrame, self: boolean) => addMessage({ kind: 'chat', name, text, ts, self }),
    onTyping(id: string, name: string, isTyping: boolean) {
      if (!isTyping) return removeTyping(id)
      // Repeated notices from one member cause no update, but a changed name does.
      if (typing.get(id) === name) return
      typing.set(id, name)
      publishTyping()
    },
    // Also closes the panel and forgets that it was squeezed.
    reset() {
      typing.clear()
      store.set(EMPTY)
    },
  }
}
