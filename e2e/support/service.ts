import { type Service, startService as start, type TestAccount } from '../../service/index.ts'
import { helloWith, openClient, type TestClient } from '../../service/testing/client.ts'
import type { HelloFrame } from '../../shared/frames/index.ts'
import { atEnd } from './lifetime.ts'

type ServiceOptions = NonNullable<Parameters<typeof start>[0]>

const running = new Set<Service>()

/** On a free port, and ended by itself. */
export async function startService(options?: ServiceOptions): Promise<Service> {
  const service = await start(options)
  running.add(service)
  atEnd(() => {
    running.delete(service)
    return service.close()
  })
  return service
}

let sharedPort = 0
let sharedInUse: Service | undefined

/** A new, empty service on the port of the last one, which is the address that the file's shared clients know. */
export async function sharedService(options: Omit<ServiceOptions, 'port'> = {}): Promise<Service> {
  if (sharedInUse) throw new Error('A test has one shared service; `startService` starts a second one')
  // Another process may have taken the port between two tests. The shared clients are then replaced.
  const service = await startService({ ...options, port: sharedPort }).catch(() => startService(options))
  sharedPort = service.port
  sharedInUse = service
  atEnd(() => {
    sharedInUse = undefined
  })
  return service
}

export const isShared = (service: Service) => service === sharedInUse

/** The other person, without a screen: a gateway connection that is signed in and online until the test ends. */
export async function connectAs(
  service: Service,
  { id }: TestAccount,
  hello?: Partial<HelloFrame>,
): Promise<TestClient> {
  const connection = await openClient(service.url)
  atEnd(connection.close)
  connection.send(helloWith(service.signIn(id).token, hello))
  const [accepted] = await connection.takeOnly('auth-ok')
  if (!accepted) throw new Error(`The service did not let ${id} in`)
  return connection
}

/** A bot's own connection, until the test ends. */
export async function connectAsBot(service: Service, { token }: { token: string }): Promise<TestClient> {
  const connection = await openClient(service.url)
  atEnd(connection.close)
  connection.send(helloWith(undefined, { botToken: token }))
  const [ready] = await connection.takeOnly('bot-ready')
  if (!ready) throw new Error('The service did not let the bot in')
  return connection
}

/** A service that a whole file shares must not carry one test's faults into the next. */
export function healServices() {
  for (const service of running) service.faults.healAll()
}

export function newFriendOf(service: Service, { id }: TestAccount, name: string): TestAccount {
  const friend = service.createAccount(name)
  service.makeFriends(id, friend.id)
  return friend
}

/** By the service's own count. */
export const unreadFrom = (service: Service, reader: TestAccount, writer: TestAccount) =>
  service.conversations(reader.id).find(({ id }) => id === writer.id)?.unread
