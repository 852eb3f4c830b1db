// A company's working rules.
import { PERM } from '../../../shared/permissions.ts'
import { workingRulesRefusal } from '../../../shared/time/hours/rule-sets.ts'
import {
  MAX_WORKING_RULE_SETS_PER_COMMUNITY as MAX_SETS,
  MAX_WORKING_RULES_NAME_LEN,
} from '../../../shared/time/limits.ts'
import { type Asked, nameOf } from '../../communities/actors.ts'
import { audit } from '../../communities/audit.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { flag, id, optional, orNull, text } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { badName, copyBlocks, dayBlocks, list, number, sameName, WITH_NONCE } from '../checks.ts'
import { confirmToEveryone } from '../company.ts'
import { inCompany } from '../guard.ts'
import { ruleSets, settingsOf, updateSettings } from '../records.ts'
import type { Asker, TimeAction } from '../rights.ts'
import { isFollowed } from './followers.ts'
import { rulesFrame } from './views.ts'

/**
 * Keeps a company's sets of working rules, and which of them is the default. A change is checked,
 * written to the records, and then sent out and audited through `confirm`; a refusal is returned
 * as text before anything is written. Members may read the rules, while changes need
 * `MANAGE_SCHEDULE`. The default lives in the company's settings and not on the set, so deleting a
 * set has to look after both.
 */
const { MANAGE_SCHEDULE } = PERM
const NO_SET = 'That rule set no longer exists.'

/**
 * Call this after the write: `rulesFrame` reads the records at this moment, so an earlier call
 * would send everyone the old rules.
 */
function confirm(ctx: Context, asker: Asker, nonce: string, detail: string) {
  confirmToEveryone(ctx, asker, rulesFrame(ctx, asker), nonce)
  audit(ctx, asker, 'schedule.rules', {}, detail)
}

const setRules: TimeAction<Asked<'working-rules-set'>> = (ctx, asker, asked) => {
  const { rulesId, flex, maxBlocksPerDay, minBlockMinutes } = asked
  const name = nameOf(asked.name, MAX_WORKING_RULES_NAME_LEN)
  // Leaving out the set being edited lets it keep its own name, and lets a full company still
  // edit: with `MAX_SETS` sets, an edit counts one fewer, while a new set counts them all and is
  // refused.
  const others = ruleSets.inCompany(ctx, asker).filter((set) => set.id !== rulesId)
  // An id that is sent along must already exist; a new set gets its id further down.
  if (rulesId !== undefined && !ruleSets.find(ctx, asker, rulesId)) return NO_SET
  if (!name) return badName(MAX_WORKING_RULES_NAME_LEN)
  if (others.some((set) => sameName(set.name, name))) return 'There is already a rule set with that name.'
  if (others.length >= MAX_SETS) return `A company can have at most ${MAX_SETS} rule sets.`
  const refusal = workingRulesRefusal(asked)
  if (refusal) return refusal

  const week = { window: asked.window.map((day) => day && copyBlocks(day)), core: asked.core.map(copyBlocks) }
  const set = { id: rulesId ?? newId(ctx, 'wr'), name, flex, ...week, maxBlocksPerDay, minBlockMinutes }
  ruleSets.set(ctx, set.id, { ...set, communityId: asker.communityId })
  confirm(ctx, asker, asked.nonce, name)
}

const setDefault: TimeAction<Asked<'working-rules-default-set'>> = (ctx, asker, { rulesId, nonce }) => {
  // Null asks for no default and passes, while undefined means that the id wasn't found.
  const set = rulesId === null ? null : ruleSets.find(ctx, asker, rulesId)
  if (set === undefined) return NO_SET
  updateSettings(ctx, asker, { defaultRulesId: rulesId })
  confirm(ctx, asker, nonce, set ? `${set.name} is the default` : 'no default')
}

const deleteRules: TimeAction<Asked<'working-rules-delete'>> = (ctx, asker, { rulesId, nonce }) => {
  const [set, { defaultRulesId }] = [ruleSets.find(ctx, asker, rulesId), settingsOf(ctx, asker)]
  if (!set) return NO_SET
  if (isFollowed(ctx, asker, 'workingRulesId', rulesId, defaultRulesId))
    return 'Contracts still follow this rule set. Move them to another one first.'
  ruleSets.delete(ctx, rulesId)
  // Otherwise the settings would go on pointing to a set that is gone.
  if (defaultRulesId === rulesId) updateSettings(ctx, asker, { defaultRulesId: null })
  confirm(ctx, asker, nonce, `deleted ${set.name}`)
}

const sendRules: TimeAction<unknown> = (ctx, asker) => void asker.reply(rulesFrame(ctx, asker))

/**
 * Without `rulesId` a new set is made, with it the whole set is replaced. A day of `window` may be
 * null, a day of `core` may not.
 */
const SET = {
  rulesId: optional(id),
  name: text,
  flex: flag,
  window: list(orNull(dayBlocks)),
  core: list(dayBlocks),
  maxBlocksPerDay: orNull(number),
  minBlockMinutes: orNull(number),
}

export const workingRules: Domain = {
  features: { flexHours: true },
  frames: [
    on('working-rules-req', IN_COMMUNITY, inCompany('member', sendRules)),
    on('working-rules-set', { ...WITH_NONCE, ...SET }, inCompany(MANAGE_SCHEDULE, setRules)),
    on('working-rules-default-set', { ...WITH_NONCE, rulesId: orNull(id) }, inCompany(MANAGE_SCHEDULE, setDefault)),
    on('working-rules-delete', { ...WITH_NONCE, rulesId: id }, inCompany(MANAGE_SCHEDULE, deleteRules)),
  ],
}
