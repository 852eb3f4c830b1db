import type { Context, ReactNode } from 'react'
import { AiContext } from '../domains/ai/index.ts'
import { EventsContext } from '../domains/calendar/index.ts'
import { CallsContext } from '../domains/calls/index.ts'
import { BotsContext, CommandsContext } from '../domains/commands/index.ts'
import { CommunitiesContext } from '../domains/communities/index.ts'
import { ConversationsContext } from '../domains/conversations/index.ts'
import { DmsContext } from '../domains/dms/index.ts'
import { FriendsContext } from '../domains/friends/index.ts'
import { GroupsContext } from '../domains/groups/index.ts'
import { SessionsContext } from '../domains/logins/index.ts'
import { LongTextContext } from '../domains/long-text/index.ts'
import { FilesContext, MediaSyncContext } from '../domains/media/index.ts'
import { SearchContext } from '../domains/search/index.ts'
import { SecretContext, SecretDmsContext } from '../domains/secret/index.ts'
import { TimeContext, WorkLocationsContext } from '../domains/time/index.ts'
import { type ConnectionApi, ConnectionContext } from '../ground/gateway/connection-context.ts'
import type { Source } from '../ground/state/source.ts'
import type { DomainApis } from './syncs.ts'

export type GatewayDomains = DomainApis & { connection: Source<ConnectionApi> }

const provide =
  <Value,>(Provider: Context<Value>, value: NoInfer<Value>) =>
  (children: ReactNode) => <Provider value={value}>{children}</Provider>

/** One context for each domain. Each holds a source, so no context ever changes. */
export function GatewayProvider({ value, children }: { value: GatewayDomains; children: ReactNode }): ReactNode {
  return [
    provide(FriendsContext, value.friends),
    provide(CallsContext, value.calls),
    provide(DmsContext, value.dms),
    provide(GroupsContext, value.groups),
    provide(CommunitiesContext, value.communities),
    provide(EventsContext, value.events),
    provide(FilesContext, value.files),
    provide(MediaSyncContext, value.media),
    provide(ConversationsContext, value.conversations),
    provide(SessionsContext, value.sessions),
    provide(BotsContext, value.bots),
    provide(AiContext, value.ai),
    provide(SearchContext, value.search),
    provide(CommandsContext, value.commands),
    provide(LongTextContext, value.longText),
    provide(TimeContext, value.time),
    provide(WorkLocationsContext, value.workLocations),
    provide(SecretContext, value.secret),
    provide(SecretDmsContext, value.secretDms),
    provide(ConnectionContext, value.connection),
  ].reduceRight((inner, wrap) => wrap(inner), children)
}
