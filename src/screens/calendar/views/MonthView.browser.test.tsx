/*
 * Checks that today's week stays inside a 160 pixel window while bars are added to an earlier
 * week. Such growth pushes the later weeks down, so the scroll position has to follow.
 */
import '../../../ground/design/index.css'
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { viewDays } from '../../../domains/calendar/index.ts'
import { MonthView } from './MonthView.tsx'

test('in a low window the month stays at today while its rows grow', async () => {
  const todayKey = '2026-01-28'
  const days = viewDays('month', todayKey)
  const nothing = () => {}
  const opens = { onOpenItem: nothing, onOpenEvent: nothing, onOpenDay: nothing }
  const away = ['Ben', 'Cy'].map(
    (label) => ({ kind: 'out', id: label, userId: label, label, fromDay: '2026-01-06', toDay: '2026-01-08' }) as const,
  )
  const monthWith = (count: number) => (
    <div style={{ display: 'flex', height: 160 }}>
      <MonthView {...{ ...opens, days, todayKey, month: '2026-01', events: [], allDay: away.slice(0, count) }} />
    </div>
  )
  // The first render has no bars and fixes the opening position. The rerenders then keep the same
  // component and its scroll, which is what the check depends on.
  const { container, rerender } = render(monthWith(0))
  for (const count of [1, 2]) {
    rerender(monthWith(count))
    await new Promise((drawn) => setTimeout(drawn, 50))
    const { bottom } = screen.getByRole('button', { current: 'date' }).getBoundingClientRect()
    expect(bottom).toBeLessThan(container.firstElementChild?.getBoundingClientRect().bottom ?? 0)
  }
})
