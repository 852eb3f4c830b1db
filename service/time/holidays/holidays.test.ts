/*
 * Tests holiday calendars from the frames a client sends to the hours, balances and news that
 * follow. A test builds a fresh `companyScene`, connects people with `at`, and sends frames
 * through `ask`, or `refusal` where a no is expected. Results are read from the answering frames
 * with `lastOf`, or from the service with helpers such as `hoursOn` and `balance`. Tests about
 * later years move the clock with `goTo`, which brings new years into reach. Writes that touch
 * approved leave are sent twice, the second time with the fingerprint from the first answer.
 */
import { expect, test } from 'vitest'
import { blocks } from '../../../shared/time/test-blocks.ts'
import { AMSTERDAM, companyScene, lastOf } from '../../testing/company-scene.ts'

/**
 * Balances are in minutes, so 8 * H is a working day of 480.
 */
const H = 60

test('a national calendar empties its public holidays, and a removed day has its hours back', async () => {
  const { cy, hana, at, hoursOn } = await companyScene()
  // The member connects before the write, to receive the news that goes to everyone.
  const [member, hr] = [await at(cy), await at(hana)]
  const preview = lastOf(
    await hr.ask({ type: 'holiday-template-preview-req', nonce: 'p', country: 'NL' }),
    'holiday-template-preview',
  )
  const templateKey = preview?.rules?.find(({ name }) => name === 'Liberation Day')?.templateKey ?? ''
  // Counted from 2022, the fifth year is 2027: 2027 - 2022 = 5 leaves no remainder, 2026 leaves 4.
  // So 5 May is worked in 2026 and free in 2027.
  const choices = [{ templateKey, recurrence: { kind: 'everyN', n: 5, fromYear: 2022 } }] as const
  const created = await hr.ask({ type: 'holiday-calendar-set', nonce: 'n', name: 'NL', country: 'NL', choices })
  expect(lastOf(created, 'holiday-calendars')?.appliedNonce).toBe('n')
  // Everyone gets the calendars, but the nonce goes to the asker alone.
  expect(lastOf(await member.take(), 'holiday-calendars')).not.toHaveProperty('appliedNonce')
  const days = ['2026-04-27', '2026-04-03', '2026-05-05', '2027-05-05']
  expect(days.map((day) => hoursOn(cy, day)?.length)).toEqual([0, 1, 1, 0])

  const calendarId = lastOf(created, 'holiday-calendars')?.defaultCalendarId ?? ''
  const addDay = (month: number, day: number) => {
    const recurrence = { kind: 'fixed', month, day } as const
    return hr.ask({ type: 'holiday-rule-set', nonce: 'r', calendarId, name: 'Outing', recurrence })
  }
  await hr.ask({ type: 'holiday-day-override', nonce: 'o', calendarId, dayKey: '2026-04-27', action: 'remove' })
  await addDay(1, 2)
  // Adding a rule writes the days out again, and the removal of 27 April must outlive that. 2
  // January is already past in the scene, so the new rule leaves its hours alone.
  expect([hoursOn(cy, '2026-04-27'), hoursOn(cy, '2026-01-02')]).toEqual([blocks('9-17'), blocks('9-17')])

  // The removal is that of the national day.
  const added = lastOf(await addDay(4, 27), 'holiday-calendars')
  // The new rule has a row of its own that isn't removed, which makes the day free again; the
  // frame shows that one row and not the removed one.
  expect(hoursOn(cy, '2026-04-27')).toEqual([])
  expect(added?.days.filter(({ dayKey }) => dayKey === '2026-04-27')).toMatchObject([{ name: 'Outing' }])
  // A new company rule is put at the end of the list.
  const ruleId = added?.calendars[0]?.rules?.at(-1)?.id ?? ''
  await hr.ask({ type: 'holiday-rule-delete', nonce: 'd', calendarId, ruleId })
  expect(hoursOn(cy, '2026-04-27')).toEqual(blocks('9-17'))

  expect(await hr.refusal({ type: 'holiday-calendar-delete', nonce: 'd', calendarId })).toMatch(/still follow/)
  expect(await hr.refusal({ type: 'holiday-calendar-set', nonce: 'x', name: 'X', country: '__proto__' })).toMatch(
    /no holiday list/,
  )
})

test('a country’s list has the days that follow the moon', async () => {
  const { hana, at } = await companyScene()
  const answers = await (await at(hana)).ask({ type: 'holiday-template-preview-req', nonce: 'p', country: 'KR' })
  const days = lastOf(answers, 'holiday-template-preview')?.rules?.flatMap(({ dayKeys }) => dayKeys)
  // Lunar New Year in both years of the preview, on a different date in each.
  expect(days).toEqual(expect.arrayContaining(['2026-02-17', '2027-02-07']))
})

test('a later year has the holidays that the country’s list words anew for it, as the company chose them', async () => {
  const { service, communityId, cy, hana, at, goTo, hoursOn } = await companyScene()
  // The first calendar is the default, so the member follows this one and not the one for NZ made
  // below.
  service.addHolidayCalendar(communityId, { country: 'GB' })
  const hr = await at(hana)
  const preview = await hr.ask({ type: 'holiday-template-preview-req', nonce: 'p', country: 'NZ' })
  const choices = lastOf(preview, 'holiday-template-preview')?.rules?.flatMap(({ name, templateKey }) =>
    name === 'Matariki' ? { templateKey, recurrence: { kind: 'never' } as const } : [],
  )
  await hr.ask({ type: 'holiday-calendar-set', nonce: 'n', name: 'NZ', country: 'NZ', choices })
  // Calendars made in 2026 reach through 2027; the turn of the year brings 2028 into reach.
  goTo('2027-01-02T09:00Z')
  // 1 January 2028 is a Saturday, so the day in lieu on Monday is the one that empties hours.
  expect(hoursOn(cy, '2028-01-03')).toEqual([])
  const days = lastOf(await hr.take(), 'holiday-calendars')?.days.map(({ dayKey }) => dayKey)
  expect(days).toContain('2028-02-06')
  // Matariki has another rule text for 2028. The “never” chosen under the earlier text still
  // holds, because the rule is found again by its listed name.
  expect(days).not.toContain('2028-07-14')
})

test('countries have their everyday names, and a holiday from noon on is no day off unless the company gives it', async () => {
  const { hana, at } = await companyScene()
  const hr = await at(hana)
  const previewOf = async (country?: string) =>
    lastOf(await hr.ask({ type: 'holiday-template-preview-req', nonce: 'p', country }), 'holiday-template-preview')
  expect((await previewOf())?.countries).toContainEqual({ code: 'MA', name: 'Morocco' })
  const eve = (await previewOf('IS'))?.rules?.find(({ name }) => name === 'Christmas Eve')
  // A holiday of half a day or less is turned from `public` into `optional` by `templateRules`.
  expect(eve?.type).not.toBe('public')
})

test('a company day on approved leave needs two presses, and moves the balance as announced', async () => {
  const { service, communityId, cy, hana, at, balance } = await companyScene()
  const calendarId = service.addHolidayCalendar(communityId)
  service.grantLeave(communityId, cy.id, { fromDay: '2026-01-12', toDay: '2026-01-13' })
  const hr = await at(hana)
  const write = {
    type: 'holiday-rule-set',
    nonce: 'n',
    calendarId,
    name: 'Outing',
    recurrence: { kind: 'once', dayKey: '2026-01-13' },
  } as const
  // A fingerprint that doesn't match is answered like none at all: with the impact, and nothing
  // stored.
  const answers = await hr.ask({ ...write, impactFingerprint: 'stale' })
  expect(answers).toMatchObject([
    { nonce: 'n', requests: 1, people: 1, years: [{ leaveYear: '2026', deltaMinutes: 8 * H }] },
  ])
  // Two days of leave cost 16 hours, which leaves 184. With the 13th a holiday the leave costs 8,
  // and 192 remain.
  expect(balance(cy).remainingMinutes).toBe(184 * H)
  await hr.ask({ ...write, impactFingerprint: lastOf(answers, 'holiday-impact')?.fingerprint })
  // The entry is negative because it lowers what the leave uses; the impact and the audit log give
  // the same 8 hours as a gain.
  expect(balance(cy)).toMatchObject({ remainingMinutes: 192 * H, entries: [{}, { kind: 'reprice', minutes: -8 * H }] })

  expect(service.auditLog(communityId)[0]).toMatchObject({ action: 'leave.reprice', detail: '+8h for 2026' })

  // What it says is that a change of contract re-priced the leave.
  const repricedAt = () => service.leaveRequests(communityId, cy.id)[0]?.repricedAt
  expect(repricedAt()).toBeUndefined()
  service.setContract(communityId, cy.id, { hours: '9-15' })
  expect(repricedAt()).toBeGreaterThan(0)
})

test('a day off for a large company is confirmed before everyone’s news, all of which follows', async () => {
  const { service, clock, ada, hana, at } = await companyScene()
  const memberIds = Array.from({ length: 60 }, (_, at) => service.createAccount(`Member ${at}`).id)
  const { communityId } = service.createCompany(ada.id, { memberIds, hrIds: [hana.id], contract: AMSTERDAM })
  const calendarId = service.addHolidayCalendar(communityId)
  const hr = await at(hana)
  hr.send({
    type: 'holiday-rule-set',
    ...{ communityId, calendarId, nonce: 'n', name: 'Outing' },
    recurrence: { kind: 'once', dayKey: '2026-01-06' },
  })
  const first = await hr.take()
  expect(lastOf(first, 'holiday-calendars')?.appliedNonce).toBe('n')
  // The news is sent in portions, and the later ones wait for the clock to move.
  clock.advance(1)
  const news = [first, await hr.take()].map((frames) => frames.filter(({ type }) => type === 'community-member-delta'))
  expect(news[0]?.length).toBeLessThan(memberIds.length)
  // The 60 members, the owner and the HR colleague: one change of each.
  expect(news.flat()).toHaveLength(memberIds.length + 2)
})

test('a new year is added for review, or held while it falls on approved leave', async () => {
  const { service, communityId, cy, hana, at, goTo, balance } = await companyScene()
  const calendarId = service.addHolidayCalendar(communityId)
  const hr = await at(hana)
  await hr.ask({
    type: 'holiday-rule-set',
    nonce: 'n',
    calendarId,
    name: 'Outing',
    recurrence: { kind: 'fixed', month: 6, day: 1 },
  })
  // This leave makes 2029 the year that can't be added unasked.
  service.grantLeave(communityId, cy.id, { fromDay: '2029-06-01' })
  goTo('2028-01-02T09:00Z')
  // 2028 touches no leave, so it is added and marked for review; 2029 would re-price the day
  // above, so it is held and the loop in `addDueYears` stops there.
  expect(lastOf(await hr.take(), 'holiday-calendars')?.calendars).toMatchObject([{ reviewYear: 2028, heldYear: 2029 }])
  const write = { type: 'holiday-calendar-set', nonce: 'w', calendarId, writeHeldYear: true } as const
  // Writing the held year goes through the same two presses as any other write with an impact.
  const impactFingerprint = lastOf(await hr.ask(write), 'holiday-impact')?.fingerprint
  expect(lastOf(await hr.ask({ ...write, impactFingerprint }), 'holiday-calendars')?.calendars[0]).not.toHaveProperty(
    'heldYear',
  )
  // The one day of leave is now a holiday, so it costs nothing.
  expect(balance(cy, '2029').usedMinutes).toBe(0)
})
