import { parseHandle } from '../../../../shared/handles.ts'
import { classNames } from '../controls/index.ts'

/** Name#1234 on one line. A long name is cut; the number always shows, on the right. */
export function Handle({ handle, className }: { handle: string; className?: string }) {
  const parts = parseHandle(handle)
  if (!parts) return <span className={classNames('cut', className)}>{handle}</span>
  return (
    <span className={classNames('handle', className)}>
      <span className="cut">{parts.name}</span>
      <span className="num">#{parts.discriminator}</span>
    </span>
  )
}
