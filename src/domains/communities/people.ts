import { useRef } from 'react'
import type { CommunityRecord, RosterMember } from '../../../shared/frames/index.ts'
import { useCommunitiesApi } from './context.ts'
import type { Roster } from './types.ts'

const LOOKS = ['userId', 'displayName', 'discriminator', 'avatarAccent', 'avatarUrl'] as const

export type Person = Pick<RosterMember, (typeof LOOKS)[number]>

/** By user id, in the roster's order. */
export type People = ReadonlyMap<string, Person>

const looksAlike = (a: Person, b: Person) => a === b || LOOKS.every((field) => a[field] === b[field])

function peopleOf(members: readonly Person[], before: People | undefined): People {
  const people = new Map<string, Person>()
  let changed = false
  for (const member of members) {
    const held = before?.get(member.userId)
    const person = held && looksAlike(held, member) ? held : member
    changed ||= person !== held
    people.set(member.userId, person)
  }
  return !changed && before?.size === people.size ? before : people
}

/** The members' names and faces; undefined until the roster has come. A change of presence or roles redraws nothing. */
export function usePeople(communityId: string): People | undefined {
  const kept = useRef<{ roster?: Roster; people?: People }>({})
  return useCommunitiesApi((api) => {
    const roster = api.communityRosters[communityId]
    if (roster !== kept.current.roster)
      kept.current = { roster, people: roster && peopleOf(Object.values(roster), kept.current.people) }
    return kept.current.people
  })
}

/** The same of the installed bots, by bot id. It keeps its identity when a bot starts or stops. */
export function useBotPeople({ bots = [] }: CommunityRecord): People {
  const kept = useRef<People>(undefined)
  const faces = bots.map(({ botId, name, avatarAccent, avatarUrl }) => ({
    userId: botId,
    displayName: name,
    avatarAccent,
    avatarUrl,
  }))
  kept.current = peopleOf(faces, kept.current)
  return kept.current
}
