// The setting of the service's own tests: Ada and Ben are friends, Eve is a stranger to both.
import { onTestFinished } from 'vitest'
import type { HelloFrame } from '../../shared/frames/index.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { startService, type TestAccount } from '../index.ts'
import { helloWith, openClient } from './client.ts'

export const DAY_MS = 24 * 3_600_000

export async function scene(options: Parameters<typeof startService>[0] = {}) {
  const clock = manualClock()
  const log: string[] = []
  // `options` come last, so a test may bring its own clock or log. The service then uses those,
  // and not the `clock` and `log` returned below.
  const service = await startService({ clock, log: (line) => log.push(line), ...options })
  // `onTestFinished` needs a running test, so a scene is opened inside one, not while a file is
  // being collected.
  onTestFinished(service.close)
  const ada = service.createAccount('Ada')
  const ben = service.createAccount('Ben')
  const eve = service.createAccount('Eve')
  service.makeFriends(ada.id, ben.id)

  async function hello(token?: string, fields?: Partial<HelloFrame>) {
    const client = await openClient(service.url)
    client.send(helloWith(token, fields))
    return { ...client, greeting: await client.take() }
  }

  // Each call signs in again, so two calls for one account give two logins, each on a socket of
  // its own.
  async function device(account: TestAccount, fields?: Partial<HelloFrame>) {
    const login = service.signIn(account.id)
    return { ...(await hello(login.token, fields)), ...login }
  }

  async function post(path: string, body: unknown) {
    // The answer is parsed as JSON whatever its status, so an empty body makes this throw.
    const response = await fetch(service.httpUrl + path, { method: 'POST', body: JSON.stringify(body) })
    return { status: response.status, body: JSON.parse(await response.text()) }
  }

  return { service, clock, log, ada, ben, eve, hello, device, post }
}
