// A company's offices, its switch for where people work, and its limit on remote days.
import type { WorkLimit } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { MAX_WORK_OFFICES_PER_COMMUNITY as MAX_OFFICES, MAX_WORK_OFFICE_NAME_LEN } from '../../../shared/time/limits.ts'
import { normalizeWorkLimit, workLimitSummary } from '../../../shared/time/places/policy.ts'
import { isPlaceTimeZone, UNKNOWN_PLACE_ZONE } from '../../../shared/time/places/spans.ts'
import { type Asked, nameOf } from '../../communities/actors.ts'
import { audit } from '../../communities/audit.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { flag, id, optional, orNull, shaped, text } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { badName, list, number, sameName, WITH_NONCE } from '../checks.ts'
import { confirmToEveryone, setPolicy } from '../company.ts'
import { inCompany } from '../guard.ts'
import type { Asker, TimeAction } from '../rights.ts'
import { NO_OFFICE, offices, officesOf } from './records.ts'

const officesFrame = (ctx: Context, asker: Asker) =>
  ({ type: 'work-offices', communityId: asker.communityId, offices: officesOf(ctx, asker) }) as const

function confirm(ctx: Context, asker: Asker, nonce: string, detail: string) {
  confirmToEveryone(ctx, asker, officesFrame(ctx, asker), nonce)
  audit(ctx, asker, 'work.office', {}, detail)
}

const setOffice: TimeAction<Asked<'work-office-set'>> = (ctx, asker, { officeId, zone, nonce, ...asked }) => {
  const name = nameOf(asked.name, MAX_WORK_OFFICE_NAME_LEN)
  const others = officesOf(ctx, asker).filter((office) => office.id !== officeId)
  if (officeId !== undefined && !offices.find(ctx, asker, officeId)) return NO_OFFICE
  if (!name) return badName(MAX_WORK_OFFICE_NAME_LEN)
  if (others.some((office) => sameName(office.name, name))) return 'There is already an office with that name.'
  if (others.length >= MAX_OFFICES) return `A company can have at most ${MAX_OFFICES} office places.`
  if (zone !== null && !isPlaceTimeZone(zone)) return UNKNOWN_PLACE_ZONE
  const office = { id: officeId ?? newId(ctx, 'wo'), communityId: asker.communityId, name, zone }
  offices.set(ctx, office.id, office)
  confirm(ctx, asker, nonce, name)
}

const deleteOffice: TimeAction<Asked<'work-office-delete'>> = (ctx, asker, { officeId, nonce }) => {
  const office = offices.find(ctx, asker, officeId)
  if (!office) return NO_OFFICE
  offices.delete(ctx, officeId)
  confirm(ctx, asker, nonce, `deleted ${office.name}`)
}

const sendOffices: TimeAction<unknown> = (ctx, asker) => void asker.reply(officesFrame(ctx, asker))

const setEnabled: TimeAction<{ enabled: boolean }> = (ctx, asker, { enabled }) =>
  void setPolicy(ctx, asker, { workLocationsOff: !enabled || undefined }, `where people work ${enabled ? 'on' : 'off'}`)

const setLimit: TimeAction<{ limit: WorkLimit | null }> = (ctx, asker, { limit }) => {
  const workLimit = normalizeWorkLimit(limit) ?? undefined
  setPolicy(ctx, asker, { workLimit }, workLimit ? workLimitSummary(workLimit) : 'no limit on remote days')
}

const limit = orNull(shaped<WorkLimit>({ maxRemoteDays: orNull(number), officeWeekdays: list(number), block: flag }))

export const workOffices: Domain = {
  features: { workLimits: true },
  frames: [
    on('work-offices-req', IN_COMMUNITY, inCompany('member', sendOffices)),
    on(
      'work-office-set',
      { ...WITH_NONCE, officeId: optional(id), name: text, zone: orNull(id) },
      inCompany(PERM.MANAGE_ORG, setOffice),
    ),
    on('work-office-delete', { ...WITH_NONCE, officeId: id }, inCompany(PERM.MANAGE_ORG, deleteOffice)),
    on('work-locations-policy-set', { ...WITH_NONCE, enabled: flag }, inCompany(PERM.MANAGE_COMMUNITY, setEnabled)),
    on('work-limit-set', { ...WITH_NONCE, limit }, inCompany(PERM.MANAGE_LEAVE, setLimit)),
  ],
}
