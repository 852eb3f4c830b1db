import { renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { playDomains } from '../../app/test-domains.tsx'
import { FIRM, FIRM_FRAMES } from '../time/test-company.ts'
import { useTeamAbsenceRead } from './team-absences.ts'

afterEach(() => void vi.useRealTimers())

test('who is away is read from today on, and shows neither oneself nor someone who left', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) })
  const { hear, takeSent, wrapper } = playDomains({ connection: { features: { teamAbsences: true } } })
  hear(...FIRM_FRAMES)
  const { result, rerender } = renderHook((to) => useTeamAbsenceRead(FIRM, 'me', { from: '2026-02-23', to }), {
    wrapper,
    initialProps: '2026-03-01',
  })
  expect(result.current.state).toBe('off')
  takeSent()
  rerender('2026-04-05')
  const days = { communityId: 'firm', fromDay: '2026-03-02', toDay: '2026-05-31' }
  expect(takeSent()).toEqual([{ type: 'team-absences-req', ...days }])

  const day = { fromDay: '2026-03-03', toDay: '2026-03-03' }
  hear({
    type: 'team-absences',
    ...days,
    members: ['me', 'gone', 'ann', 'bob'].map((userId) => ({ userId, spans: [day] })),
  })
  const update = { type: 'team-absence-update', communityId: 'firm', ...day } as const
  hear(
    { ...update, userId: 'ann', spans: [1, 2].map((startTs) => ({ ...day, startTs })) },
    { ...update, userId: 'bob', spans: [] },
  )
  expect([result.current.state, ...result.current.out.map(({ id }) => id)]).toEqual([
    'ready',
    'out:ann:2026-03-03:1',
    'out:ann:2026-03-03:2',
  ])
})
