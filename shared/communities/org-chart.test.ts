/*
 * Builds small charts from a map of user to manager and checks their shape, their orphans and the
 * loop test behind both.
 */
import { expect, test } from 'vitest'
import { buildOrgChart, flattenOrgChart, wouldCreateCycle } from './org-chart.ts'

/**
 * Each dash is one level of depth, so a single list shows both order and nesting.
 */
const chartOf = (managers: Record<string, string | undefined>) => {
  const chart = buildOrgChart(Object.entries(managers).map(([userId, managerId]) => ({ userId, managerId })))
  return { ...chart, lines: flattenOrgChart(chart.roots).map(({ member, depth }) => '-'.repeat(depth) + member.userId) }
}

test('everyone stands below their manager, depth first', () => {
  const { lines, orphanedIds } = chartOf({ d: 'b', a: undefined, b: 'a', c: 'a' })
  expect(lines).toEqual(['a', '-b', '--d', '-c'])
  expect(orphanedIds).toEqual([])
})

test('a loop of managers, or a manager who is gone, hides nobody', () => {
  // `under` is outside the loop but its chain runs into it, so it becomes a root too; `kept` still
  // stands below `left`.
  const { lines, orphanedIds } = chartOf({ a: 'b', b: 'a', under: 'a', own: 'own', left: 'gone', kept: 'left' })
  expect(lines).toEqual(['a', 'b', 'under', 'own', 'left', '-kept'])
  expect(orphanedIds).toEqual(['a', 'b', 'under', 'own', 'left'])
})

test('one cannot report to one’s own report', () => {
  const managers = new Map([['b', 'a']])
  expect([wouldCreateCycle(managers, 'a', 'b'), wouldCreateCycle(managers, 'c', 'b')]).toEqual([true, false])
})
