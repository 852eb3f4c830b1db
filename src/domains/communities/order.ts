import type { ChannelRecord, CommunityRecord } from '../../../shared/frames/index.ts'
import type { ByKey } from '../../ground/state/records.ts'

/** Every community once: those that `order` names in that order, then the others as the server listed them. */
export const orderCommunities = (communities: ByKey<CommunityRecord>, order: readonly string[]): CommunityRecord[] =>
  [...new Set([...order, ...Object.keys(communities)])].flatMap((id) => communities[id] ?? [])

export const firstTextChannel = ({ channels }: CommunityRecord): ChannelRecord | undefined =>
  channels.filter(({ kind }) => kind === 'text').sort((a, b) => a.position - b.position)[0]
