import { splitAtIsolates } from '../../../../shared/bidi.ts'
import { classNames } from '../controls/index.ts'

/**
 * One line that mixes our words with someone's, such as `You: ${isolate(words)}`. Each isolated piece is cut at its
 * own end; with the class `cut` alone, right-to-left words after a prefix would lose their beginning.
 */
export function CutLine({ text, className }: { text: string; className?: string }) {
  const pieces = splitAtIsolates(text.replace(/\s+/g, ' '))
  if (pieces.length <= 1) return <span className={classNames('cut', className)}>{pieces[0]}</span>
  return (
    <span className={classNames('cut-line', className)}>
      {pieces.map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no state and no identity
        <span key={index} className="cut piece">
          {piece}
        </span>
      ))}
    </span>
  )
}
