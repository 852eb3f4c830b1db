// Without places to break, the browser takes many seconds to lay out 50,000 accents. A `wbr` is one, and isn't copied.
import type { Element, ElementContent, Root, Text } from 'hast'
import { Fragment, type ReactNode } from 'react'
import { replaceTexts } from './replace-texts.ts'

/** At other blanks the browser may not break. A letter keeps its accents, but not thousands of them. */
const LONG_RUN = /([^ \t\n]{1000}\p{M}{0,50})/u
const BREAK: Element = { type: 'element', tagName: 'wbr', properties: {}, children: [] }

const piecesOf = (text: string): string[] => text.split(LONG_RUN).filter(Boolean)

export const breakable = (text: string): ReactNode =>
  piecesOf(text).map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text keep their places
    <Fragment key={index}>
      {index > 0 && <wbr />}
      {piece}
    </Fragment>
  ))

const broken = ({ value }: Text): ElementContent[] =>
  piecesOf(value).flatMap((piece, index): ElementContent[] => [
    ...(index > 0 ? [BREAK] : []),
    { type: 'text', value: piece },
  ])

/** As `breakable`, for the renderer's tree. */
export const rehypeBreakable = () => (root: Root) => replaceTexts(root, broken)
