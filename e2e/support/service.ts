import { type Service, startService as start, type TestAccount } from '../../service/index.ts'
import { atEnd } from './lifetime.ts'

const running = new Set<Service>()

/** On a free port, and ended by itself. */
export async function startService(...options: Parameters<typeof start>): Promise<Service> {
  const service = await start(...options)
  running.add(service)
  atEnd(() => {
    running.delete(service)
    return service.close()
  })
  return service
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
