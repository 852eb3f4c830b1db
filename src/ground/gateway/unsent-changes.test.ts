import { expect, test, vi } from 'vitest'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import { reportingUnsent } from './unsent-changes.ts'

test.each<[ClientFrame, boolean[]]>([
  [{ type: 'friend-request', username: 'Ada#0001' }, [true]],
  [{ type: 'community-delete', communityId: 'yard' }, [true]],
  [{ type: 'group-ai-set', groupId: 'crew', allow: true }, [false]],
  [{ type: 'group-send', groupId: 'crew', body: 'a waiting row shows this' }, []],
  [{ type: 'profile-request', userId: 'ada' }, []],
])('made offline, %o is told to wait, to be lost, or not at all', (frame, told) => {
  const onUnsent = vi.fn()
  expect(reportingUnsent(() => true, onUnsent)(frame)).toBe(true)
  expect(onUnsent).not.toHaveBeenCalled()
  expect(reportingUnsent(() => false, onUnsent)(frame)).toBe(false)
  expect(onUnsent.mock.calls.flat()).toEqual(told)
})
