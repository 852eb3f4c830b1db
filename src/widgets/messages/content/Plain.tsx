import { breakable } from './long-runs.tsx'

/** Up to 200 lines, as in content.css. */
const STRETCH = /(?:[^\n]*\n){1,200}|[^\n]+/g
const MAX_STRETCHES_AT_ONCE = 4

/** A body as it was written. Of thousands of lines, only those near the screen are laid out. */
export function Plain({ body }: { body: string }) {
  const stretches = [...body.matchAll(STRETCH)]
  if (stretches.length <= MAX_STRETCHES_AT_ONCE) return <p className="md-plain">{breakable(body)}</p>
  return (
    <p className="md-plain">
      {stretches.map(({ index, 0: lines }) => (
        <span key={index} className="md-stretch">
          {breakable(lines)}
        </span>
      ))}
    </p>
  )
}
