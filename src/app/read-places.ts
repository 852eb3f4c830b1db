import type { ServerFrame } from '../../shared/frames/index.ts'
import { channelTag, dmTag, groupTag, type ReadPlace, sdmTag } from '../domains/notifications/index.ts'

const isRead = ({ unread }: { unread?: number }) => unread === 0

/** The conversations without unread messages in one of the lists that the server sends after each sign-in. */
export function readPlacesIn(frame: ServerFrame): ReadPlace[] {
  switch (frame.type) {
    case 'conversation-list': {
      const plain = frame.conversations.filter(isRead).map(({ kind, id, lastActivityTs }) => ({
        tag: (kind === 'dm' ? dmTag : groupTag)(id),
        upToTs: lastActivityTs,
      }))
      const secret = frame.secretThreads?.filter(isRead) ?? []
      return [...plain, ...secret.map(({ id, lastActivityTs }) => ({ tag: sdmTag(id), upToTs: lastActivityTs }))]
    }
    case 'community-list':
      return frame.communities.flatMap((community) =>
        community.channels.filter(isRead).map(({ id }) => ({ tag: channelTag(community.id, id) })),
      )
    default:
      return []
  }
}
