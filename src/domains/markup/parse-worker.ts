// Answers each body with its syntax tree as JSON, or with "null".
import { syntaxTree } from '../../../shared/markup/syntax-tree.ts'

/** A larger tree has too many elements to be drawn, and merely reading it would hold up the page. */
const MAX_ANSWER_CHARS = 750_000

/** The dialect reads only where a node starts, and the rest of the positions would be most of the answer. */
const withoutEnds = (key: string, value: unknown) => (['end', 'line', 'column'].includes(key) ? undefined : value)

addEventListener('message', ({ data }: MessageEvent<string>) => {
  const answer = JSON.stringify(syntaxTree(data), withoutEnds)
  postMessage(answer.length > MAX_ANSWER_CHARS ? 'null' : answer)
})

postMessage('ready')
