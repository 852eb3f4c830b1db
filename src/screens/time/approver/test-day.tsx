import { useMemo } from 'react'
import { useMemberCalendar } from '../../../domains/time/index.ts'
import { FIRM } from '../../../domains/time/test-company.ts'
import { MemberDayCard } from './MemberDayCard.tsx'

/** Ann's day card over a calendar that shows only that day. */
export function AnnsDay({ dayKey, name = 'Ann' }: { dayKey: string; name?: string }) {
  const cal = useMemberCalendar(
    FIRM,
    'ann',
    useMemo(() => [dayKey], [dayKey]),
    Date.now(),
  )
  return (
    cal && <MemberDayCard community={FIRM} member={{ userId: 'ann', displayName: name }} cal={cal} dayKey={dayKey} />
  )
}
