import { expect, test } from 'vitest'
import { companyScene, lastOf } from '../../testing/company-scene.ts'

const HOME = { kind: 'home' } as const
const MONDAY = { fromDay: '2026-01-12', toDay: '2026-01-12' }
const mark = { type: 'work-location-set', nonce: 'n', ...MONDAY, part: 'am', location: HOME } as const

test('a mark reaches a colleague without its nonce, and a blocking limit counts the usual week', async () => {
  const { cy, dee, hana, at } = await companyScene()
  const [member, colleague, hr] = [await at(cy), await at(dee), await at(hana)]
  await member.ask({ type: 'work-pattern-set', nonce: 'p', days: [{ weekday: 5, part: 'day', location: HOME }] })
  expect(await member.ask(mark)).toMatchObject([{ appliedNonce: 'n' }])
  const update = lastOf(await colleague.take(), 'work-location-update')
  expect([update?.spans, update?.appliedNonce]).toEqual([[{ ...MONDAY, part: 'am', location: HOME }], undefined])

  await hr.ask({ type: 'work-limit-set', nonce: 'l', limit: { maxRemoteDays: 1, officeWeekdays: [], block: true } })
  expect(await member.ask({ ...mark, part: 'pm' })).toMatchObject([
    { error: expect.stringContaining('2 remote days'), ref: 'n' },
  ])
  expect(await member.refusal({ ...mark, location: null })).toBeUndefined()
})

test('the marks at a deleted office read as a plain office', async () => {
  const { service, communityId, cy, hana, at } = await companyScene()
  const location = { kind: 'office', officeId: service.addOffice(communityId, 'Quay') } as const
  const [member, hr] = [await at(cy), await at(hana)]
  await member.ask({ ...mark, location }, { ...mark, part: 'pm', location: { kind: 'office' } })
  await hr.ask({ type: 'work-office-delete', nonce: 'd', officeId: location.officeId })
  expect(lastOf(await hr.ask({ type: 'work-locations-req', ...MONDAY }), 'work-locations')?.members).toEqual([
    { userId: cy.id, spans: [{ ...MONDAY, part: 'day', location: { kind: 'office' } }] },
  ])
  expect(await member.refusal({ ...mark, location })).toBe('That office no longer exists.')
})

test('switched off, marks are hidden and kept, and can be cleared a day beyond both ends of the window', async () => {
  const { ada, cy, at } = await companyScene()
  const [owner, member] = [await at(ada), await at(cy)]
  const read = async () => lastOf(await owner.ask({ type: 'work-locations-req', ...MONDAY }), 'work-locations')?.members
  const turn = (enabled: boolean) => owner.ask({ type: 'work-locations-policy-set', nonce: 's', enabled })
  await member.ask(mark)
  await owner.ask({ type: 'community-schedule-policy-set', horizonDays: 30 })
  await turn(false)
  expect([await read(), await member.refusal(mark)]).toEqual([undefined, expect.stringContaining('switched off')])
  await turn(true)
  expect(await read()).toHaveLength(1)
  await turn(false)
  const clear = { ...mark, fromDay: '2025-12-28', toDay: '2026-02-05', part: 'day', location: null } as const
  expect([await member.ask(clear), await owner.take()]).toMatchObject([[{ appliedNonce: 'n' }], []])
  await turn(true)
  expect(await read()).toEqual([])
})
