import { isolate } from '../../../../shared/bidi.ts'
import type { DayBlocks, WorkingRuleSet, WorkingRulesBody } from '../../../../shared/frames/index.ts'
import { emptyWeekBlocks } from '../../../../shared/time/hours/weeks.ts'

/** A number field whose text is no number, such as "2e", reads as empty and says only that it is bad. */
export interface TypedLimit {
  text: string
  bad?: boolean
}

export interface RulesDraft extends Pick<WorkingRulesBody, 'name' | 'flex'> {
  maxBlocks: TypedLimit
  minBlock: TypedLimit
}

/** By weekday from Sunday. Each day is a field of its own, so that an edit of one keeps a colleague's of another. */
export type WeekDraft<Day> = Readonly<Record<number, Day>>

const DAYTIME = [{ startMinute: 7 * 60, minutes: 13 * 60 }]

export const NEW_RULES: WorkingRulesBody = {
  name: '',
  flex: true,
  window: [[], DAYTIME, DAYTIME, DAYTIME, DAYTIME, DAYTIME, []],
  core: emptyWeekBlocks(),
  maxBlocksPerDay: null,
  minBlockMinutes: null,
}

export const draftOf = ({ name, flex, maxBlocksPerDay, minBlockMinutes }: WorkingRulesBody): RulesDraft => ({
  name,
  flex,
  maxBlocks: { text: String(maxBlocksPerDay ?? '') },
  minBlock: { text: String(minBlockMinutes ?? '') },
})

function limitOf({ text, bad }: TypedLimit): number | null {
  if (bad) return Number.NaN
  return text.trim() ? Number(text) : null
}

export const bodyOf = (
  { name, flex, maxBlocks, minBlock }: RulesDraft,
  window: WeekDraft<DayBlocks | null>,
  core: WeekDraft<DayBlocks>,
): WorkingRulesBody => ({
  name: name.trim(),
  flex,
  window: Object.values(window),
  core: Object.values(core),
  maxBlocksPerDay: limitOf(maxBlocks),
  minBlockMinutes: limitOf(minBlock),
})

export function nameRefusal(name: string, others: readonly WorkingRuleSet[]): string | null {
  const isTaken = others.some((set) => set.name.toLowerCase() === name.toLowerCase())
  return isTaken ? `There is already a rule set called "${isolate(name)}".` : null
}
