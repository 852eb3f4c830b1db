import { breakable } from './long-runs.tsx'
import { stretchesOf } from './stretches.ts'

/** A body as it was written. */
export function Plain({ body }: { body: string }) {
  const stretches = stretchesOf(body)
  if (stretches.length === 1) return <p className="md-plain">{breakable(body)}</p>
  return (
    <p className="md-plain">
      {stretches.map((lines, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a text keep their places
        <span key={index} className="md-stretch">
          {breakable(lines)}
        </span>
      ))}
    </p>
  )
}
