const LEAD = 48
const TAIL = 120
const NO_MATCH_LEAD = 160

interface Snippet {
  before: string
  match: string
  after: string
}

const graphemes = new Intl.Segmenter()

/** The words around the first occurrence of `term`, in any case. No cut falls inside an emoji or an accented letter. */
export function searchSnippet(body: string, term: string): Snippet {
  const segments = graphemes.segment(body)
  const boundaryBefore = (at: number) => segments.containing(at)?.index ?? body.length
  const boundaryAfter = (at: number) => {
    const last = segments.containing(at - 1)
    return last ? last.index + last.segment.length : 0
  }

  const found = findIgnoringCase(body, term)
  if (!found) return { before: body.slice(0, boundaryBefore(NO_MATCH_LEAD)), match: '', after: '' }

  const start = boundaryBefore(found.start)
  const end = boundaryAfter(found.end)
  const from = boundaryAfter(start - LEAD)
  const to = boundaryBefore(end + TAIL)
  return {
    before: (from > 0 ? '…' : '') + body.slice(from, start),
    match: body.slice(start, end),
    after: body.slice(end, to) + (to < body.length ? '…' : ''),
  }
}

/** Returns positions in `body` itself: lower-casing makes some letters longer, such as "İ". */
function findIgnoringCase(body: string, term: string): { start: number; end: number } | null {
  const lowerBody = body.toLowerCase()
  const lowerTerm = term.toLowerCase()
  const lowerStart = lowerTerm ? lowerBody.indexOf(lowerTerm) : -1
  if (lowerStart < 0) return null

  const lowerEnd = lowerStart + lowerTerm.length
  if (lowerBody.length === body.length) return { start: lowerStart, end: lowerEnd }

  let start = 0
  let end = 0
  let lowerPassed = 0
  for (const character of body) {
    if (lowerPassed >= lowerEnd) break
    if (lowerPassed <= lowerStart) start = end
    end += character.length
    lowerPassed += character.toLowerCase().length
  }
  return { start, end }
}
