// Tells a member who can decide their pending request.
import { plural } from '../../../shared/text.ts'
import type { TextPart } from '../../../shared/time/phrases.ts'

export interface DeciderContext {
  viewerId: string
  ownerId: string
  managerId: string | null | undefined
  nameOf(userId: string): string
}

/**
 * How many people are named, both among the deciders and among those away, before the rest become
 * a count.
 */
const NAMES_SHOWN = 2
const THE_OWNER: TextPart = { text: 'the owner', name: true }

/** Leaves out the owner, who is named by that title, and the viewer. */
function namesOf(
  ids: readonly string[],
  { viewerId, ownerId, nameOf }: DeciderContext,
  firstId?: string | null,
): TextPart[] {
  // `filter` makes a new array, so the sort leaves the caller's ids in their order. `firstId` goes
  // to the front and the others follow by name; null or undefined matches nobody.
  return ids
    .filter((id) => id !== ownerId && id !== viewerId)
    .sort((a, b) => Number(b === firstId) - Number(a === firstId) || nameOf(a).localeCompare(nameOf(b)))
    .map((id) => ({ text: nameOf(id), name: true }))
}

const joined = (parts: readonly TextPart[], between: (at: number) => string): TextPart[] =>
  parts.flatMap((part, at) => (at === 0 ? [part] : [{ text: between(at) }, part]))

/** "Bob or Cid", "Bob, Cid or the owner" */
const anyOf = (parts: readonly TextPart[]) => joined(parts, (at) => (at === 1 && parts.length > 2 ? ', ' : ' or '))

/**
 * The wording without anyone away. `what` is used only when the owner alone can decide; an empty
 * result from both lists gives the advice to ask the owner.
 */
function waitingParts(deciderIds: readonly string[], context: DeciderContext, what: string): TextPart[] {
  const others = namesOf(deciderIds, context, context.managerId)
  const owner = deciderIds.includes(context.ownerId) ? [THE_OWNER] : []
  if (others.length === 0 && owner.length === 0) return [{ text: 'Nobody can decide this right now — ask the owner' }]
  if (others.length === 0) return [{ text: 'Waiting for ' }, THE_OWNER, { text: ` — nobody else here can ${what}` }]
  // The owner is counted among the rest once names are cut: four others and the owner give two
  // names and a count of 3. With two others or fewer, the owner is named.
  const rest =
    others.length > NAMES_SHOWN ? [{ text: plural(others.length - NAMES_SHOWN + owner.length, 'other') }] : owner
  return [{ text: 'Waiting for ' }, ...anyOf([...others.slice(0, NAMES_SHOWN), ...rest])]
}

export function deciderParts(
  deciderIds: readonly string[],
  context: DeciderContext,
  what = 'approve your leave',
  awayIds: readonly string[] = [],
): TextPart[] {
  // Ids in `awayIds` that can't decide have no effect, since both lists are drawn from
  // `deciderIds`.
  const present = deciderIds.filter((id) => !awayIds.includes(id))
  const away = namesOf(
    deciderIds.filter((id) => awayIds.includes(id)),
    context,
  )
  const others = namesOf(present, context, context.managerId)
  // Here the owner stays apart from the count, so the one person with a title is still named
  // beside it.
  const deciding = [
    ...others.slice(0, NAMES_SHOWN),
    ...(others.length > NAMES_SHOWN ? [{ text: plural(others.length - NAMES_SHOWN, 'other') }] : []),
    ...(present.includes(context.ownerId) ? [THE_OWNER] : []),
  ]
  // With nobody to name as away, or nobody present to decide, the plain wording is used, and it
  // goes by all the deciders, those away included.
  if (away.length === 0 || deciding.length === 0) return waitingParts(deciderIds, context, what)

  // Three away give "Ann and Bob", then " and 1 more are away — ". The verb goes by the full
  // number away, not by the names shown.
  const more = away.length > NAMES_SHOWN ? ` and ${away.length - NAMES_SHOWN} more` : ''
  return [
    ...joined(away.slice(0, NAMES_SHOWN), () => ' and '),
    { text: `${more} ${away.length === 1 ? 'is' : 'are'} away — ` },
    ...anyOf(deciding),
    { text: ' can decide' },
  ]
}
