// The audit log: who changed what. An entry keeps the names of its time.
import { AUDIT_ACTION_META, type AuditAction, mayReadAuditAction } from '../../shared/communities/audit.ts'
import type { AuditLogEntry } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { accountOf } from '../accounts/accounts.ts'
import { id, optional, time } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { orderedIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'
import type { Access } from './access.ts'
import { type Action, type Asked, needing } from './actors.ts'
import { IN_COMMUNITY } from './checks.ts'

const PAGE_SIZE = 50

const entries = storedTable<AuditLogEntry & { communityId: string; action: AuditAction }>('audit-entries')

/** Oldest first. Times never repeat within a community, so a time alone places a page. */
const entriesOf = orderedIndex(
  entries,
  (entry) => entry.communityId,
  (entry) => entry.ts,
)

interface Target {
  id?: string
  name?: string
}

export const personAsTarget = (ctx: Context, userId: string): Target => ({
  id: userId,
  name: accountOf(ctx, userId).displayName,
})

export function audit(
  ctx: Context,
  { community, userId }: Pick<Access, 'community' | 'userId'>,
  action: AuditAction,
  target: Target = {},
  detail?: string,
): void {
  const id = newId(ctx, 'a')
  entries(ctx).set(id, {
    id,
    communityId: community.id,
    ts: Math.max(ctx.clock.now(), (entriesOf(ctx, community.id).at(-1)?.ts ?? 0) + 1),
    action,
    actorId: userId,
    actorName: accountOf(ctx, userId).displayName,
    targetKind: AUDIT_ACTION_META[action].targetKind,
    targetId: target.id,
    targetName: target.name,
    detail: detail || undefined,
  })
}

/** Joins the notes on the things that did change. */
export const detailOf = (...notes: (string | false)[]): string => notes.filter(Boolean).join(' · ')

/** Newest first. */
export const entriesFor = (ctx: Context, { community, mask }: Access): AuditLogEntry[] =>
  entriesOf(ctx, community.id)
    .filter(({ action }) => mayReadAuditAction(mask, action))
    .map(({ communityId: _, ...entry }) => entry)
    .reverse()

export function deleteAuditLog(ctx: Context, communityId: string): void {
  for (const { id } of entriesOf(ctx, communityId).toReversed()) entries(ctx).delete(id)
}

const sendPage: Action<Asked<'community-audit-req'>> = (ctx, actor, { beforeTs = Infinity, beforeId, action }) => {
  const all = entriesFor(ctx, actor).filter((entry) => entry.ts < beforeTs && (!action || entry.action === action))
  const page = { entries: all.slice(0, PAGE_SIZE), more: all.length > PAGE_SIZE }
  actor.reply({ type: 'community-audit', communityId: actor.community.id, ...page, beforeId, action })
}

export const auditLog: Domain = {
  frames: [
    on(
      'community-audit-req',
      { ...IN_COMMUNITY, beforeTs: optional(time), beforeId: optional(id), action: optional(id) },
      needing(PERM.VIEW_AUDIT_LOG, sendPage),
    ),
  ],
}
