// Working-rule sets: which one a contract follows, whether one can be saved, and how it reads.
import type { CoreOverrides, DayBlocks, WorkingRuleSet, WorkingRulesBody } from '../../frames/index.ts'
import { plural } from '../../text.ts'
import { MAX_WORKING_RULE_BLOCKS_PER_DAY, MINUTES_PER_DAY } from '../limits.ts'
import { formatDayBlocks, formatMinutes } from '../minutes.ts'
import { isWholeBetween } from '../numbers.ts'
import { subtractDayBlocks, validateDayBlocks } from './blocks.ts'
import { summarizeWeek, WEEKDAY_NAMES } from './weeks.ts'

/**
 * Without the name, so the checks and texts below also work on rules that have none.
 */
export type WorkingRules = Omit<WorkingRulesBody, 'name'>

/** The rules of one weekday for one contract. */
export interface DayRules {
  /**
   * `planOwnWrite` judges only the days where this is true.
   */
  flex: boolean
  /** Null for any hours. */
  window: DayBlocks | null
  /**
   * Empty for a day without core time.
   */
  core: DayBlocks
  /**
   * Null for no limit. `placementRefusal` counts the blocks after merging them.
   */
  maxBlocksPerDay: number | null
  /**
   * Null for no minimum.
   */
  minBlockMinutes: number | null
}

/** A contract that names a missing set follows none; it doesn't fall back to the default. */
export function rulesForContract(
  workingRulesId: string | null | undefined,
  { sets, defaultId }: { sets: readonly WorkingRuleSet[]; defaultId?: string | null },
): WorkingRuleSet | null {
  // The default steps in only for null or undefined. If that is missing too, no set matches and
  // the result is null.
  const id = workingRulesId ?? defaultId
  return sets.find((set) => set.id === id) ?? null
}

/**
 * An override replaces only the core times; the rest comes from the set. Null in the overrides
 * keeps the set's core, while an empty list removes it: with a core of 10–15, null leaves 10–15
 * and [] leaves none. An empty window likewise stays empty, meaning no hours, and doesn't turn
 * into null, meaning any hours.
 */
export const dayRules = (set: WorkingRules, weekday: number, overrides?: CoreOverrides | null): DayRules => ({
  flex: set.flex,
  window: set.window[weekday] ?? null,
  core: overrides?.[weekday] ?? set.core[weekday] ?? [],
  maxBlocksPerDay: set.maxBlocksPerDay,
  minBlockMinutes: set.minBlockMinutes,
})

/**
 * A day overridden with an empty list counts, so the test is for null and not for length.
 */
export const hasCoreOverrides = (overrides: CoreOverrides | null | undefined): boolean =>
  overrides?.some((day) => day !== null) ?? false

export const dayRefusal = (blocks: DayBlocks, label: string): string | null =>
  blocks.length > MAX_WORKING_RULE_BLOCKS_PER_DAY
    ? `${label}: at most ${MAX_WORKING_RULE_BLOCKS_PER_DAY} time blocks.`
    : validateDayBlocks(blocks, label)

/**
 * Both lists are validated before they are subtracted from each other.
 */
function weekdayRefusal(name: string, allowed: DayBlocks | null, core: DayBlocks): string | null {
  const refusal = dayRefusal(allowed ?? [], `${name}'s allowed hours`) ?? dayRefusal(core, `${name}'s core times`)
  if (refusal) return refusal
  // With 9–17 allowed, a core of 8–10 leaves 8–9 over and is refused. Null allows any core, but an
  // empty list allows none.
  const sticksOut = allowed && subtractDayBlocks(core, allowed).length > 0
  return sticksOut ? `${name}: the core times must fall inside the allowed hours.` : null
}

/**
 * Returns the first problem found, or null when the set can be saved.
 */
export function workingRulesRefusal(set: Omit<WorkingRules, 'flex'>): string | null {
  const { window: allowed, core, maxBlocksPerDay, minBlockMinutes } = set
  // Must come first: a missing day would otherwise be read below as one with any hours and no core
  // time.
  if (allowed.length !== 7 || core.length !== 7) return 'A rule set needs all seven days.'
  // The position of a name is also the index into both lists, so all three must keep the same
  // weekday order.
  const ofDays = WEEKDAY_NAMES.map((name, at) => weekdayRefusal(name, allowed[at] ?? null, core[at] ?? [])).find(
    Boolean,
  )
  if (ofDays) return ofDays
  // Null passes as no limit, but 0 is refused.
  if (maxBlocksPerDay !== null && !isWholeBetween(maxBlocksPerDay, 1, MAX_WORKING_RULE_BLOCKS_PER_DAY))
    return `The most blocks in a day must be between 1 and ${MAX_WORKING_RULE_BLOCKS_PER_DAY}.`
  if (minBlockMinutes !== null && !isWholeBetween(minBlockMinutes, 1, MINUTES_PER_DAY))
    return 'The shortest block must be a whole number of minutes, at most a day.'
  return null
}

/**
 * Drops empty texts as well as false and null, so a set without limits adds no blank detail.
 */
const present = (parts: (string | false | null)[]): string[] => parts.filter((part): part is string => Boolean(part))

/** The texts of a set's row. */
export function describeWorkingRules(set: WorkingRules): { kind: string; details: string[] } {
  // Null stays null for a day with any hours, while an empty list has to read as "no hours". For
  // core times below, an empty day says nothing and becomes null.
  const hours = summarizeWeek(set.window, (day) => day && (formatDayBlocks(day) || 'no hours'))
  const core = summarizeWeek(set.core, (day) => formatDayBlocks(day) || null)
  const limits = present([
    set.maxBlocksPerDay !== null && `at most ${plural(set.maxBlocksPerDay, 'block')} a day`,
    set.minBlockMinutes !== null && `each ${formatMinutes(set.minBlockMinutes)} or more`,
  ])
  return {
    kind: set.flex ? 'Flexible — people place their own hours within the day' : 'Fixed — changes are asked for',
    details: present([hours && `Hours ${hours}`, core && `Core time ${core}`, limits.join(', ')]),
  }
}

/** Null for a day without any rule. The budget is the minutes that a flexible day holds now. */
export function describeDayRules(rules: DayRules, budget: number | null = null): string | null {
  // Compared with null, so a budget of 0 is still shown as an amount.
  const parts = present([
    rules.flex && (budget === null ? 'Flexible' : `Flexible: ${formatMinutes(budget)} this day`),
    rules.window && (rules.window.length === 0 ? 'no hours this day' : `within ${formatDayBlocks(rules.window)}`),
    rules.core.length > 0 && `core time ${formatDayBlocks(rules.core)}`,
    rules.maxBlocksPerDay !== null && `at most ${plural(rules.maxBlocksPerDay, 'block')}`,
    rules.minBlockMinutes !== null && `blocks of ${formatMinutes(rules.minBlockMinutes)} or more`,
  ])
  // With no parts the joined text is empty, which becomes null.
  return parts.join(' · ') || null
}
