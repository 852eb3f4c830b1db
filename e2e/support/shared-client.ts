// Starting a client takes longer than most tests, so the tests of a file borrow theirs. After a test the client is reset.
// If the test failed or the reset can't undo what it did, the client is ended, and the next test gets a new one.
import type { Service, TestAccount } from '../../service/index.ts'
import { SK } from '../../src/ground/prefs/keys.ts'
import { Client } from './client.ts'
import { expect } from './expect.ts'
import { atEnd, keepForFile } from './lifetime.ts'
import { failureLogOf } from './program.ts'
import { resetClient, type StartState, startStateOf } from './reset.ts'
import { isShared, sharedService } from './service.ts'
import { accountButton, signInForm } from './sign-in.ts'

interface Shared {
  client: Client
  url: string
  start: StartState
}

interface PageSetup {
  /** Put into the page's local storage as JSON, by key. */
  stored?: Record<string, unknown>
  /** Runs before the program's own script, in every document of this test. */
  initScript?: string | (() => void)
}

const idle: Shared[] = []

async function startShared(service: Service): Promise<Shared> {
  const client = keepForFile(() => new Client({ service }))
  await client.attach()
  return { client, url: service.url, start: await startStateOf(client) }
}

async function takeIdle({ url }: Service): Promise<Shared | undefined> {
  const shared = idle.shift()
  if (shared?.url === url && shared.client.program.isRunning()) return shared
  await shared?.client.kill()
}

function warnOfFailedReset(error: unknown) {
  console.warn('A shared client could not be reset, and is replaced.', error)
  return false
}

async function borrow(service: Service): Promise<Client> {
  if (!isShared(service)) throw new Error('A borrowed client needs the service of `sharedService`')
  const shared = (await takeIdle(service)) ?? (await startShared(service))
  const { client, start } = shared
  atEnd(
    async ({ failed }) => {
      const reusable = !failed && (await resetClient(client, service, start).catch(warnOfFailedReset))
      if (reusable) idle.push(shared)
      else await client.kill()
    },
    () => failureLogOf(client.program),
  )
  return client
}

async function reloadWith({ page }: Client, { stored = {}, initScript }: PageSetup) {
  // Until the first start has noted its version, stored keys would pass for an update, and open the release notes.
  await expect.poll(() => page.evaluate((key) => localStorage.getItem(key), SK.whatsNew)).not.toBeNull()
  await page.evaluate((stored) => {
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value))
  }, stored)
  if (initScript) await page.addInitScript(initScript)
  await page.reload()
}

/** One of the file's clients, at the sign-in screen. A second call in the same test gives a second client. */
async function borrowClient(service: Service, setup: PageSetup = {}): Promise<Client> {
  const client = await borrow(service)
  await reloadWith(client, setup)
  await signInForm(client.page).waitFor()
  return client
}

/** One of the file's clients as a new device of that person: at the home, connected, remembered and past the welcome. */
export async function borrowSignedIn(service: Service, account: TestAccount, setup: PageSetup = {}): Promise<Client> {
  const client = await borrow(service)
  const { status } = await client.page.evaluate(
    ({ url, email, password }) => palvorin.auth.login(url, { email, password }, true),
    { url: service.url, ...account },
  )
  if (status !== 200) throw new Error(`The service answered the sign-in of ${account.handle} with ${status}`)
  await reloadWith(client, { ...setup, stored: { [SK.onboarded]: { [account.id]: true }, ...setup.stored } })
  await accountButton(client.page).waitFor()
  return client
}

/** The usual start of a test: a new person at their home, in a borrowed client on an empty service. */
export async function atHome(name: string, setup?: PageSetup) {
  const service = await sharedService()
  const self = service.createAccount(name)
  const client = await borrowSignedIn(service, self, setup)
  return { service, self, client, page: client.page }
}

/** Like `atHome`, but the person has yet to sign in. */
export async function atSignIn(name: string, setup?: PageSetup) {
  const service = await sharedService()
  const client = await borrowClient(service, setup)
  return { service, self: service.createAccount(name), client, page: client.page }
}
