/** Text such as "Mon – Wed · 3 days". Where it wraps, a separator stays with the word before it. */
export function SeparatedText({ children: text }: { children: string }) {
  return text.split(/( [–·›])(?= )/).map((piece, at) =>
    at % 2 === 0 ? (
      piece
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have only their place
      <span key={at} className="separator">
        {piece}
      </span>
    ),
  )
}
