import type { LucideIcon } from 'lucide-react'
import Bot from 'lucide-react/icons/bot'
import Hash from 'lucide-react/icons/hash'
import Shield from 'lucide-react/icons/shield'
import Ticket from 'lucide-react/icons/ticket'
import User from 'lucide-react/icons/user'
import Users from 'lucide-react/icons/users'
import type { AuditTargetKind } from '../../../shared/communities/audit.ts'
import { startOfDay } from '../../../shared/days.ts'

/** How long the audit pane waits after its filter has changed before it asks again. */
export const FILTER_DEBOUNCE_MS = 300

export const ICON_FOR: Record<AuditTargetKind, LucideIcon> = {
  role: Shield,
  member: User,
  channel: Hash,
  community: Users,
  invite: Ticket,
  bot: Bot,
}

export const auditActorLabel = (name: string | null | undefined): string => name?.trim() || 'Deleted user'

export const sentenceCase = (label: string): string => label.charAt(0).toUpperCase() + label.slice(1)

/** Only neighbours are grouped, so the entries keep the server's order. `day` is the local start of the day. */
export function groupByDay<Entry extends { ts: number }>(entries: readonly Entry[]) {
  const groups: { day: number; entries: Entry[] }[] = []
  for (const entry of entries) {
    const day = startOfDay(entry.ts)
    const last = groups.at(-1)
    if (last?.day === day) last.entries.push(entry)
    else groups.push({ day, entries: [entry] })
  }
  return groups
}
