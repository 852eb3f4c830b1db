import { expect, test, vi } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { createRecovery } from './recovery.ts'

function setUp() {
  const clock = manualClock()
  let answer: (choice: 'reload' | 'quit') => void
  const host = {
    clock,
    canReload: vi.fn(() => true),
    reload: vi.fn(),
    quit: vi.fn(),
    askPerson: vi.fn(() => new Promise<'reload' | 'quit'>((resolve) => (answer = resolve))),
  }
  const recover = createRecovery(host)
  function crash(times: number, apartMs = 1000) {
    for (let n = 0; n < times; n++) {
      recover('crashed')
      clock.advance(apartMs)
    }
  }
  return { host, recover, crash, choose: async (choice: 'reload' | 'quit') => answer(choice) }
}

test('the fourth crash asks once, and a chosen reload allows three more', async () => {
  const { host, crash, choose } = setUp()
  crash(5)
  expect(host.reload).toHaveBeenCalledTimes(3)
  expect(host.askPerson).toHaveBeenCalledTimes(1)

  await choose('reload')
  crash(4)
  expect(host.reload).toHaveBeenCalledTimes(7)
  await choose('quit')
  expect(host.quit).toHaveBeenCalledOnce()
})

test('crashes of which no five minutes hold four never ask', () => {
  const { host, crash } = setUp()
  crash(10, 100_000)
  expect(host.reload).toHaveBeenCalledTimes(10)
})

test('a quit that begins right after the crash wins over the reload', () => {
  const { host, recover } = setUp()
  recover('oom')
  host.canReload.mockReturnValue(false)
  host.clock.advance(1)
  expect(host.reload).not.toHaveBeenCalled()
})

test('setting the clock back does not keep old crashes in the count', () => {
  const { host, crash } = setUp()
  crash(3, 200_000)
  host.clock.shiftTimeOfDay(-3_600_000)
  crash(3, 200_000)
  expect(host.reload).toHaveBeenCalledTimes(6)
})
