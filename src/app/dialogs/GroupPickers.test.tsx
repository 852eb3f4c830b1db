/*
 * Plays server frames against an open AddToGroupPicker to check that losing the group closes it
 * for good, rather than merely hiding it.
 */
import { act, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { groupOf } from '../../domains/groups/test-groups.ts'
import { playDomains } from '../test-domains.tsx'
import { AddToGroupPicker } from './GroupPickers.tsx'

/**
 * Holds the open state as a real caller would. With an onClose that did nothing, the dialog would
 * come back with the group.
 */
function Host() {
  const [isOpen, setOpen] = useState(true)
  return isOpen && <AddToGroupPicker groupId="g" selfId="me" onClose={() => setOpen(false)} />
}

test('the dialog of a group that was left elsewhere does not reappear when the person is added again', async () => {
  const server = playDomains()
  const group = groupOf('g', ['Kit'], { name: 'Crew' })
  server.hear({ type: 'group-list', groups: [group] })
  render(<Host />, server)
  // The picker's code is loaded lazily, so the dialog exists only after this.
  await act(vi.dynamicImportSettled)
  screen.getByRole('dialog')

  server.hear({ type: 'group-removed', groupId: 'g' })
  server.hear({ type: 'group-list', groups: [group] })
  expect(screen.queryByRole('dialog')).toBeNull()
})
