import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { AccountBar } from './AccountBar.tsx'

const SELF = { id: 'me', username: 'Mirel#2070', displayName: 'Mirel' }
const ACTIONS = { setManualStatus() {}, onEditStatus() {}, onLogout() {} }
const sailing = (expiresAt: number | null) => ({ ...SELF, customStatus: { emoji: '⛵', text: 'Sailing', expiresAt } })

test.each([
  ['away by hand', { effectiveStatus: 'away' }, 'Away · Mirel#2070'],
  ['idle', { effectiveStatus: 'away', autoAway: true }, 'Away (idle) · Mirel#2070'],
  ['a custom status', { self: sailing(null), autoAway: true }, '⛵ Sailing'],
  ['a custom status that has ended', { self: sailing(1) }, 'Online · Mirel#2070'],
  ['no connection', { self: sailing(null), autoAway: true, connected: false }, 'Offline · Mirel#2070'],
] as const)('the line under the name: %s', (_, situation, line) => {
  const presence = { manualStatus: 'online', effectiveStatus: 'online', busyUntil: null, autoAway: false } as const
  render(<AccountBar self={SELF} {...ACTIONS} {...presence} {...situation} />)
  expect(screen.getByText('Mirel', { selector: '.name' }).nextElementSibling?.textContent).toBe(line)
})
