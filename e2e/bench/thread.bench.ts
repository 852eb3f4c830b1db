import { test } from 'vitest'
import {
  composer,
  conversationRow,
  expect,
  median,
  messageRow,
  printFigure,
  scrollToMessage,
  startService,
  startSignedIn,
} from '../support/index.ts'

const MESSAGES = 1000
const ROUNDS = 9

/** Runs in the page: from the next event of that type until what it changed is laid out. */
const timeNext = (type: string) =>
  new Promise<number>((done) => {
    const measure = (start: number) =>
      requestAnimationFrame(() => {
        document.body.getBoundingClientRect()
        done(performance.now() - start)
      })
    addEventListener(type, () => measure(performance.now()), { once: true, capture: true })
  })

test('a long conversation', async () => {
  const service = await startService()
  const [ada, bea] = [service.createAccount('Ada'), service.createAccount('Bea')]
  service.makeFriends(ada.id, bea.id)
  service.postMany(ada.id, bea.id, MESSAGES)
  const { page } = await startSignedIn(service, ada)

  async function timed(type: string, act: () => Promise<unknown>, prepare?: () => Promise<unknown>) {
    const times: number[] = []
    while (times.length < ROUNDS) {
      await prepare?.()
      const [ms] = await Promise.all([page.evaluate(timeNext, type), act()])
      times.push(ms)
    }
    return median(times)
  }

  const open = () => conversationRow(page, 'Bea').click()
  await open()
  await scrollToMessage(page, 'message 1', 'up')
  const keyMs = await timed('keydown', () => composer(page).press('a'))
  printFigure(`a key press to its frame, under ${MESSAGES} rows`, keyMs, 'ms', 17)

  const openMs = await timed('click', open, () => page.getByRole('button', { name: 'Close conversation' }).click())
  await expect(messageRow(page, `message ${MESSAGES}`)).toBeInViewport()
  printFigure(`opening a conversation that holds ${MESSAGES} messages`, openMs, 'ms', 50)
})
