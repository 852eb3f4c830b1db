import { styleVariables } from '../controls/index.ts'

/** Spaces, and the letters that look like one. */
const BLANKS = /[\s\u115f\u1160\u2800\u3164\uffa0]+/g
const EXTENSION = /\.[^.\s]{1,20}[.\s]*$/

/** One line that is cut before the extension, which tells a program from a picture and always shows on the right. */
export function FileName({ name }: { name: string }) {
  const shown = name.replace(BLANKS, ' ')
  const end = shown.search(EXTENSION)
  const [stem, extension] = end > 0 ? [shown.slice(0, end), shown.slice(end)] : [shown, '']
  return (
    <bdi
      dir="ltr"
      className="file-name"
      title={shown}
      style={styleVariables({ '--end': extension ? `${extension.length + 1}ch` : '0' })}
    >
      <span className="cut">{stem}</span>
      {extension && <span>{extension}</span>}
    </bdi>
  )
}
