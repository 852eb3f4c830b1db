// A company for the service's own tests. Ada owns it, Ben and Cy are plain members, Eve is a stranger.
import type { ClientFrame, ServerFrame } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import type { TestClient } from './client.ts'
import { must } from './controls/owner.ts'
import { scene } from './scene.ts'

export async function communityScene(options?: Parameters<typeof scene>[0]) {
  const base = await scene(options)
  const { service, ada, ben } = base
  const cy = service.createAccount('Cy')
  const { id: communityId, channels } = service.createCommunity(ada.id, { kind: 'company', memberIds: [ben.id, cy.id] })
  const everyone = service.everyoneRole(communityId)
  const general = must(channels[0], 'channel').id
  const lounge = must(channels[1], 'channel').id

  function privateChannel(name = 'vault') {
    const { id } = service.createChannel(communityId, name)
    service.setOverride(id, everyone.id, { deny: PERM.VIEW })
    return id
  }

  /** A new highest role. */
  const roleFor = (holders: { id: string }[], permissions = 0, name = 'Role') =>
    service.createRole(communityId, { name, permissions, memberIds: holders.map(({ id }) => id) }).id

  return { ...base, cy, communityId, everyone, general, lounge, privateChannel, roleFor }
}

/** What the service answers to these frames; whatever arrived before is dropped. */
export async function answersTo(client: TestClient, ...frames: ClientFrame[]): Promise<ServerFrame[]> {
  await client.take()
  for (const frame of frames) client.send(frame)
  return client.take()
}

/** The text of the refusal; undefined when there was none. */
export const errorOf = async (client: TestClient, frame: ClientFrame): Promise<string | undefined> =>
  (await answersTo(client, frame)).find((answer) => answer.type === 'community-error')?.error
