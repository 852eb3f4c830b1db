/*
 * Fills the entitlement table with 5,000 members through played server frames, then scrolls it in
 * a real browser. The positions it measures come from real layout, so the stylesheet has to be
 * loaded. Typing happens first and the scrolling after, so the final check reads text from a row
 * that is by then far out of view.
 */
import '../../../ground/design/index.css'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { memberOf } from '../../../../shared/communities/test-records.ts'
import { playDomains } from '../../../app/test-domains.tsx'
import { FIRM, FIRM_FRAMES } from '../../../domains/time/test-company.ts'
import { ENTITLEMENT_SELF_JUMP } from '../common/index.ts'
import { LeaveEntitlementsTable } from './LeaveEntitlementsTable.tsx'

/**
 * Padding to four digits makes every name equally long, so index 3 is “Member 0003” and name order
 * equals index order.
 */
const STAFF = Array.from({ length: 5000 }, (_, at) => memberOf(`Member ${String(at).padStart(4, '0')}`))
const OWN = 2500

test('a table of 5,000 members draws those in view, the own row, and one with typed text', async () => {
  const { hear, wrapper } = playDomains({ connection: { features: { leaveSetupList: true } } })
  const about = { communityId: 'firm', leaveYear: '2026' }
  const facts = { entitlementMinutes: null, usedMinutes: 0, hasContract: true, canEdit: true }
  hear(
    ...FIRM_FRAMES,
    { type: 'community-roster', communityId: 'firm', members: STAFF },
    { type: 'leave-setup-list', ...about, members: STAFF.map(({ userId }) => ({ userId, ...facts })) },
  )
  const selfId = STAFF[OWN]?.userId ?? ''
  render(
    <LeaveEntitlementsTable
      {...{ community: FIRM, year: '2026', selfId }}
      typeName={String}
      typeDeducts={() => true}
    />,
    { wrapper },
  )
  // Throws while the row is not drawn, which the polls below take as a reason to try again.
  const field = (at: number) =>
    screen.getByLabelText<HTMLInputElement>(`${STAFF[at]?.displayName}’s leave for 2026, in hours`)
  // The row must lie wholly inside the scroll box, the table’s parent. A missing element gives
  // undefined, which fails both checks.
  const isInView = (element: Element | null) => {
    const [row, box] = [
      element?.getBoundingClientRect(),
      screen.getByRole('table').parentElement?.getBoundingClientRect(),
    ]
    return row && box && row.top >= box.top && row.bottom <= box.bottom
  }
  await userEvent.type(field(3), '160')

  const ownRow = document.querySelector(`[data-setting-id="${ENTITLEMENT_SELF_JUMP}"]`)
  ownRow?.scrollIntoView({ block: 'center' })
  // Finding a neighbour three rows down shows that the surroundings were drawn too, not just the
  // own row.
  await expect.poll(() => field(OWN + 3)).toBeTruthy()
  expect([ownRow?.contains(field(OWN)), isInView(ownRow)]).toEqual([true, true])

  // The offset is far beyond the table’s height, so the browser stops at the end, where row 4999
  // is.
  screen.getByRole('table').parentElement?.scrollTo({ top: 1e9 })
  await expect.poll(() => isInView(field(4999))).toBe(true)
  expect(screen.getAllByRole('textbox').length).toBeLessThan(40)
  expect(field(3).value).toBe('160')
})
