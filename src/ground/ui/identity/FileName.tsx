/** Spaces, and the letters that look like one. */
const BLANKS = /[\s\u115f\u1160\u2800\u3164\uffa0]+/g
const EXTENSION = /\.[^.\s]{1,20}[.\s]*$/

/** One line that is cut before the extension, which tells a program from a picture. */
export function FileName({ name }: { name: string }) {
  const shown = name.replace(BLANKS, ' ')
  const end = shown.search(EXTENSION)
  const stem = end > 0 ? shown.slice(0, end) : shown
  return (
    <bdi className="file-name" title={shown}>
      <span className="cut">{stem}</span>
      {stem !== shown && <span>{shown.slice(stem.length)}</span>}
    </bdi>
  )
}
