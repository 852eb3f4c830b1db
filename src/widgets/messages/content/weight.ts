// Which costly parts of its markup a body gets. Drawing can't be handed to a worker, so its work is bounded instead.
import type { Root } from 'mdast'
import { splitEmoji } from '../../../../shared/emoji/sequences.ts'
import { walk } from '../../../../shared/markup/tree.ts'

const MAX_EMOJI_PICTURES = 300
const MAX_COLOURED_CHARS = 6000

export function affordable(tree: Root, body: string) {
  let codeChars = 0
  walk(tree, undefined, (node) => {
    if (node.type === 'code' && node.lang) codeChars += node.value.length
  })
  return {
    colours: codeChars <= MAX_COLOURED_CHARS,
    emojiPictures:
      body.length <= MAX_EMOJI_PICTURES ||
      splitEmoji(body).filter(({ isEmoji }) => isEmoji).length <= MAX_EMOJI_PICTURES,
  }
}
