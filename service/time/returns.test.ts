import { expect, test } from 'vitest'
import { answersTo } from '../testing/community-scene.ts'
import { companyScene, lastOf } from '../testing/company-scene.ts'

const HOME = { kind: 'home' } as const

test('whoever comes back has their requests, absences and places again on the screens of their colleagues', async () => {
  const { service, communityId, ben, cy, dee, at } = await companyScene()
  const leaveId = service.askLeave(communityId, cy.id, { fromDay: '2026-01-12' })
  const hoursId = service.askHours(communityId, cy.id, { '2026-01-15': '9-15', '2026-01-16': '9-19' })
  service.grantLeave(communityId, cy.id, { fromDay: '2026-01-14' })
  const [member, approver, colleague] = [await at(cy), await at(ben), await at(dee)]
  const week = [{ weekday: 5, part: 'day', location: HOME }] as const
  const marked = { fromDay: '2026-01-13', toDay: '2026-01-13', part: 'am', location: HOME } as const
  await member.ask(
    { type: 'sick-report', fromDay: '2026-01-05' },
    { type: 'work-location-set', nonce: 'm', ...marked },
    { type: 'work-pattern-set', nonce: 'p', days: [...week] },
  )

  await answersTo(member, { type: 'community-leave', communityId })
  await Promise.all([approver.take(), colleague.take()])
  await answersTo(member, { type: 'community-invite-accept', code: service.createInvite(communityId) })
  const [seen, seenByDee] = [await approver.take(), await colleague.take()]

  expect(lastOf(seen, 'leave-requests')).toMatchObject({ scope: 'pending', requests: [{ id: leaveId }] })
  expect(lastOf(seen, 'schedule-requests')).toMatchObject({ scope: 'pending', requests: [{ id: hoursId }] })
  expect(lastOf(seen, 'sick-reports')).toMatchObject({ scope: 'open', reports: [{ userId: cy.id }] })
  expect(seenByDee).toMatchObject([
    { type: 'community-member-delta' },
    { type: 'team-absence-update', userId: cy.id, spans: [{ fromDay: '2026-01-05' }, { fromDay: '2026-01-14' }] },
    { type: 'work-location-update', userId: cy.id, spans: [marked] },
    { type: 'work-pattern-update', userId: cy.id, days: week },
  ])
})
