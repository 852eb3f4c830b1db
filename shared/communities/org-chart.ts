// Who reports to whom in a company.
import type { MemberPosition } from '../frames/index.ts'

interface OrgChartNode<Member> {
  member: Member
  depth: number
  reports: OrgChartNode<Member>[]
}

type Managers = ReadonlyMap<string, string | null | undefined>

/** Also true when the manager's own chain runs into a loop further up. */
export function wouldCreateCycle(managers: Managers, userId: string, managerId: string): boolean {
  const passed = new Set([userId])
  for (let id: string | null | undefined = managerId; id; id = managers.get(id)) {
    if (passed.has(id)) return true
    passed.add(id)
  }
  return false
}

/** Nobody is left out: whoever names a manager who is gone, or whose chain has a loop, is a root and an orphan. */
export function buildOrgChart<Member extends { userId: string; managerId?: string | null }>(
  members: readonly Member[],
) {
  const managers = new Map(members.map(({ userId, managerId }) => [userId, managerId]))
  const bossOf = ({ userId, managerId }: Member) =>
    managerId && managers.has(managerId) && !wouldCreateCycle(managers, userId, managerId) ? managerId : null
  const byBoss = new Map<string | null, Member[]>()
  for (const member of members) {
    const boss = bossOf(member)
    if (!byBoss.has(boss)) byBoss.set(boss, [])
    byBoss.get(boss)?.push(member)
  }

  const expanded = new Set<string>()
  const expand = (boss: string | null, depth: number): OrgChartNode<Member>[] =>
    (byBoss.get(boss) ?? []).flatMap((member) => {
      if (expanded.has(member.userId)) return []
      expanded.add(member.userId)
      return { member, depth, reports: expand(member.userId, depth + 1) }
    })
  const roots = expand(null, 0)
  return { roots, orphanedIds: roots.flatMap(({ member }) => (member.managerId ? member.userId : [])) }
}

/** Depth first: each node stands before its reports. */
export const flattenOrgChart = <Member>(roots: readonly OrgChartNode<Member>[]): OrgChartNode<Member>[] =>
  roots.flatMap((node) => [node, ...flattenOrgChart(node.reports)])

export const formatPositionLine = (position: MemberPosition | undefined): string =>
  [position?.title, position?.department].filter(Boolean).join(' · ')
