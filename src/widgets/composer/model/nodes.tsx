// The two things in the composer that are edited as one unit: a mention's pill and an emoji.
import { DecoratorNode, type NodeKey, type SerializedLexicalNode } from 'lexical'
import type { ReactNode } from 'react'
import { Emoji } from '../../emoji/index.ts'

type SerializedMention = SerializedLexicalNode & { name: string; userId: string; targetKind?: 'bot' }
type SerializedEmoji = SerializedLexicalNode & { emoji: string }

const spanOf = (className: string) => Object.assign(document.createElement('span'), { className })

/** Never changed: another name or target is a new node. */
export class MentionNode extends DecoratorNode<ReactNode> {
  __name: string
  __userId: string
  __targetKind?: 'bot'

  static override getType() {
    return 'mention'
  }

  static override clone(node: MentionNode) {
    return new MentionNode(node.__name, node.__userId, node.__targetKind, node.__key)
  }

  constructor(name: string, userId: string, targetKind?: 'bot', key?: NodeKey) {
    super(key)
    this.__name = name
    this.__userId = userId
    this.__targetKind = targetKind
  }

  override createDOM() {
    return spanOf('composer-mention')
  }

  override updateDOM() {
    return false
  }

  override isInline() {
    return true
  }

  override getTextContent() {
    return `@${this.__name}`
  }

  getName() {
    return this.__name
  }

  getUserId() {
    return this.__userId
  }

  getTargetKind() {
    return this.__targetKind
  }

  override decorate() {
    return <bdi className="composer-mention-pill">@{this.__name}</bdi>
  }

  static override importJSON({ name, userId, targetKind }: Record<string, unknown>) {
    return $createMentionNode(String(name), String(userId), targetKind === 'bot' ? 'bot' : undefined)
  }

  override exportJSON(): SerializedMention {
    const target = this.__targetKind && { targetKind: this.__targetKind }
    return { ...super.exportJSON(), name: this.__name, userId: this.__userId, ...target }
  }
}

export const $createMentionNode = (name: string, userId: string, targetKind?: 'bot') =>
  new MentionNode(name, userId, targetKind)

export const $isMentionNode = (node: unknown): node is MentionNode => node instanceof MentionNode

export class EmojiNode extends DecoratorNode<ReactNode> {
  __emoji: string

  static override getType() {
    return 'emoji'
  }

  static override clone(node: EmojiNode) {
    return new EmojiNode(node.__emoji, node.__key)
  }

  constructor(emoji: string, key?: NodeKey) {
    super(key)
    this.__emoji = emoji
  }

  override createDOM() {
    return spanOf('composer-emoji')
  }

  override updateDOM() {
    return false
  }

  override isInline() {
    return true
  }

  override getTextContent() {
    return this.__emoji
  }

  getEmoji() {
    return this.__emoji
  }

  override decorate() {
    return <Emoji char={this.__emoji} className="composer-emoji-img" />
  }

  static override importJSON({ emoji }: Record<string, unknown>) {
    return $createEmojiNode(String(emoji))
  }

  override exportJSON(): SerializedEmoji {
    return { ...super.exportJSON(), emoji: this.__emoji }
  }
}

export const $createEmojiNode = (emoji: string) => new EmojiNode(emoji)

export const $isEmojiNode = (node: unknown): node is EmojiNode => node instanceof EmojiNode
