/*
 * Follows people in and out of a community: joining by link, being kicked or banned, inheriting
 * ownership, and what is left after a deletion or a restart. Clients act through frames, and the
 * tests check both the answers and what other connected members are sent. Most tests start from a
 * ready community to which Eve doesn't belong, and they move its clock by hand to reach the exact
 * moment at which a link or a lockout ends.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { HOUR_MS } from '../../shared/days.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { startService } from '../index.ts'
import type { TestClient } from '../testing/client.ts'
import { answersTo, communityScene, errorOf } from '../testing/community-scene.ts'
import { dataFolder } from '../testing/data-folder.ts'
import { scene } from '../testing/scene.ts'
import { REFUSALS } from './refusals.ts'

const peek = async (client: TestClient, code: string) =>
  (await answersTo(client, { type: 'community-invite-peek', code }))[0]
/**
 * Gives the text of the refusal, or undefined when the join went through.
 */
const accept = (client: TestClient, code: string) => errorOf(client, { type: 'community-invite-accept', code })

test('a stranger joins a new company by its link, and both then see each other', async () => {
  const { ada, eve, device } = await scene()
  const [a, e] = [await device(ada), await device(eve)]
  // The spaces around the name are there to be trimmed; the peek below expects 'Acme'.
  a.send({ type: 'community-create', name: ' Acme ', kind: 'company' })
  const communityId = (await a.takeOnly('community-upsert'))[0]?.community.id ?? ''
  a.send({ type: 'community-invite-create', communityId })
  const code = (await a.takeOnly('community-invites'))[0]?.invites[0]?.code ?? ''
  expect(code).toMatch(/^[A-Z0-9]{8,16}$/)
  // One member: looking at a link doesn't join.
  expect(await peek(e, code)).toMatchObject({ valid: true, communityId, name: 'Acme', memberCount: 1 })

  const [joined] = await answersTo(e, { type: 'community-invite-accept', code })
  expect(joined).toMatchObject({ type: 'community-upsert', community: { kind: 'company', ownerId: ada.id } })
  // The order matters: `accept` adds the member before it sends the list of links with the new
  // count.
  expect(await a.take()).toMatchObject([{ added: [{ userId: eve.id, status: 'online' }] }, { invites: [{ uses: 1 }] }])
  // For a member the link still shows its community, but accepting it is refused.
  expect(await peek(e, code)).toMatchObject({ valid: true, reason: 'already-member' })
  expect(await accept(e, code)).toMatch(/already a member/)

  // A new name reaches the other members as another `added` entry, while a new status has a frame
  // of its own.
  await answersTo(e, { type: 'profile-update', displayName: 'Evelyn' }, { type: 'set-presence', status: 'busy' })
  expect(await a.take()).toMatchObject([{ added: [{ displayName: 'Evelyn' }] }, { type: 'presence', status: 'busy' }])
})

test('of two who accept a one-use link together, one joins', async () => {
  const { service, communityId, eve, device } = await communityScene()
  const code = service.createInvite(communityId, { maxUses: 1 })
  const rivals = [await device(eve), await device(service.createAccount('Flo'))]
  // A peek uses nothing up, so both are told that the link is good before either accepts.
  for (const rival of rivals) expect(await peek(rival, code)).toMatchObject({ valid: true })
  // Both accept without waiting for each other. The winner's result is undefined and is filtered
  // out, so exactly one refusal must remain.
  const errors = await Promise.all(rivals.map((rival) => accept(rival, code)))
  expect(errors.filter(Boolean)).toEqual(['This invite has reached its use limit.'])
  // Three members from the scene and one of the rivals.
  expect(service.roster(communityId)).toHaveLength(4)
})

test('a link that was revoked, ran out or is paused admits nobody and names no community', async () => {
  const { service, communityId, ada, eve, device, clock } = await communityScene()
  const [owner, stranger] = [await device(ada), await device(eve)]
  const revoked = service.createInvite(communityId)
  const answers = await answersTo(owner, { type: 'community-invite-revoke', communityId, code: revoked })
  // The link was the only one, and revoked links aren't listed.
  expect(answers).toEqual([{ type: 'community-invites', communityId, invites: [] }])
  // Both are made while invites are still on, because nobody may create one afterwards.
  const [expired, paused] = [service.createInvite(communityId, { expiresIn: 60 }), service.createInvite(communityId)]
  clock.advance(59_000)
  expect(await peek(stranger, expired)).toMatchObject({ valid: true })
  // Completes the 60 seconds: a link has already run out at the very moment of its expiry.
  clock.advance(1000)
  service.updateCommunity(communityId, { disabledFeatures: ['invites'] })

  // Each key is both the reason expected from the peek and a word that the refusal must contain.
  // The expired link is also paused by now, and still reads as expired.
  for (const [reason, code] of Object.entries({ revoked, expired, paused, invalid: 'NOPE' })) {
    // An exact match, so a name or an id of the community in the answer would fail it.
    expect(await peek(stranger, code)).toEqual({ type: 'community-invite-info', code, valid: false, reason })
    expect(await accept(stranger, code)).toContain(reason)
  }
  // Even the owner can't invite while the feature is off, but can still list the links. The two
  // left are the expired one and the paused one.
  expect(await errorOf(owner, { type: 'community-invite-create', communityId })).toBe(REFUSALS.noRight)
  expect(await answersTo(owner, { type: 'community-invite-list', communityId })).toMatchObject([{ invites: [{}, {}] }])
  service.updateCommunity(communityId, { disabledFeatures: [] })
  // A pause doesn't spoil a link: it works again once invites are back on.
  expect(await accept(stranger, paused)).toBeUndefined()
})

test('a timed kick ends by itself, a ban only when a holder of BAN lifts it', async () => {
  const { service, communityId, general, ada, ben, cy, device, clock, roleFor } = await communityScene()
  // Cy gets a role only so that its loss can be seen after the return.
  roleFor([cy])
  // Ben may kick but not ban, which is why he can't lift the ban later on.
  roleFor([ben], PERM.KICK)
  const code = service.createInvite(communityId)
  const [owner, moderator, victim] = [await device(ada), await device(ben), await device(cy)]
  const onCy = { communityId, userId: cy.id }
  const lockedUntil = clock.now() + HOUR_MS

  expect(await answersTo(moderator, { type: 'community-remove-member', ...onCy, lockoutMs: HOUR_MS })).toMatchObject([
    { removedIds: [cy.id] },
    { bans: [{ displayName: 'Cy', expiresAt: lockedUntil }] },
  ])
  // Posted after the kick. The exact match on the next line shows that Cy hears of the removal and
  // of nothing after it.
  service.postInChannel(ada.id, general, 'good riddance')
  expect(await victim.take()).toEqual([{ type: 'community-removed', communityId }])
  expect(await peek(victim, code)).toMatchObject({ valid: false, reason: 'locked-out', lockedUntil })
  expect(await accept(victim, code)).toContain('You can rejoin in 1 hour.')
  // The lockout is over at exactly its end, without anyone lifting it.
  clock.advance(HOUR_MS)
  expect(await accept(victim, code)).toBeUndefined()
  // Cy comes back as a new member, last in the roster and without the former role.
  expect(service.roster(communityId).at(-1)).toMatchObject({ userId: cy.id, roleIds: [] })

  // Cy leaves first, so the ban falls on someone who is no longer a member, and it still keeps Cy
  // out.
  await answersTo(victim, { type: 'community-leave', communityId })
  await answersTo(owner, { type: 'community-ban', ...onCy })
  expect(await errorOf(moderator, { type: 'community-unban', ...onCy })).toBe(REFUSALS.noRight)
  expect(await accept(victim, code)).toContain('banned')
  expect(await answersTo(owner, { type: 'community-unban', ...onCy })).toMatchObject([{ bans: [] }])
  expect(await accept(victim, code)).toBeUndefined()
})

test('ownership moves with its powers; a leaving owner hands over by rank, and the last one dissolves', async () => {
  const { service, communityId, general, ada, ben, cy, eve, device, roleFor } = await communityScene()
  // With this role Cy outranks Ada, who has none, when Ben leaves and a successor is chosen.
  roleFor([cy])
  const code = service.createInvite(communityId)
  service.postInChannel(ada.id, general, 'hi')
  const [a, b, c] = [await device(ada), await device(ben), await device(cy)]
  const leave: ClientFrame = { type: 'community-leave', communityId }
  expect(await errorOf(a, { type: 'community-transfer-owner', communityId, userId: eve.id })).toBe(REFUSALS.noMember)
  await answersTo(a, { type: 'community-transfer-owner', communityId, userId: ben.id })
  // Ada stays a member, but her rights as owner ended with the transfer.
  expect(await errorOf(a, { type: 'community-update', communityId, name: 'Still mine' })).toBe(REFUSALS.noRight)

  await answersTo(b, leave)
  expect(service.community(ada.id, communityId).ownerId).toBe(cy.id)
  // Ada no longer owns the community, so her leaving hands nothing over and Cy is the last one in
  // it.
  await answersTo(a, leave)
  expect(await answersTo(c, leave)).toEqual([{ type: 'community-removed', communityId }])
  // The reason is `invalid` and not `revoked`, because dissolving deletes the links themselves.
  expect(await peek(c, code)).toMatchObject({ reason: 'invalid' })
})

test('a deleted community leaves nothing on the disk; another one outlasts a restart', async () => {
  const { dataDir, file } = dataFolder()
  const { service, communityId, general, ada, ben, eve, device, roleFor, privateChannel } = await communityScene({
    dataDir,
  })
  // A second community that must come through both the deletion of the first and the restart.
  const kept = service.createCommunity(ada.id, { memberIds: [ben.id] })
  service.createRole(kept.id, { name: 'Kept', memberIds: [ben.id] })
  // From here to the read mark, each step stores something of another sort under the doomed
  // community, so that a table forgotten in `dissolve` would show up in the file.
  roleFor([ben])
  privateChannel()
  service.createInvite(communityId)
  service.ban(communityId, eve.id)
  service.installBot(communityId, service.createBot(ada.id, { name: 'Dice' }).botId)
  const { ts: upToTs } = service.postInChannel(ada.id, general, 'hi')
  await answersTo(await device(ben), { type: 'channel-read', communityId, channelId: general, upToTs })
  await answersTo(await device(ada), { type: 'community-delete', communityId })
  // Taken after the deletion, so it holds just what the restarted service should find again.
  const before = service.communities(ben.id)
  await service.close()

  // Searches the raw file for both ids, so a leftover row of any table that names the community or
  // its channel is found.
  expect(readFileSync(file, 'utf8')).not.toMatch(new RegExp(`${communityId}|${general}`))
  const restarted = await startService({ dataDir })
  await restarted.close()
  expect(restarted.communities(ben.id)).toEqual(before)
})

test('the audit log comes in pages, newest first, and can be narrowed to one action', async () => {
  const { service, communityId, ada, device } = await communityScene()
  // Each round logs two actions, a new channel and a new name, so a page that ignored the filter
  // would mix them.
  for (let number = 1; number <= 60; number++) {
    service.createChannel(communityId, `c${number}`)
    service.updateCommunity(communityId, { name: `n${number}` })
  }
  const owner = await device(ada)
  const ask = { type: 'community-audit-req', communityId, action: 'channel.create' } as const
  owner.send(ask)
  const [first] = await owner.takeOnly('community-audit')
  const last = first?.entries.at(-1)
  // The clock stands still during the loop, so entries can share a `ts`; the id beside it says
  // where the first page ended.
  owner.send({ ...ask, beforeTs: last?.ts, beforeId: last?.id })
  const [second] = await owner.takeOnly('community-audit')
  expect([first, second]).toMatchObject([{ more: true }, { more: false, beforeId: last?.id, action: 'channel.create' }])
  const names = [first, second].flatMap((page) => page?.entries.map(({ targetName }) => targetName))
  // From c60 down to c1, which shows that nothing is lost or repeated where the two pages meet.
  expect(names).toEqual(Array.from({ length: 60 }, (_, index) => `c${60 - index}`))
})
