import { expect, test } from 'vitest'
import { refusalRef } from '../../shared/communities/refusals.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { ALL_PERMS, PERM } from '../../shared/permissions.ts'
import { answersTo, communityScene, errorOf } from '../testing/community-scene.ts'
import { REFUSALS } from './refusals.ts'

/** Ben outranks Cy and the roles `low` and `lowest`. Every frame is sound, with the bits of which it needs one. */
async function administration() {
  const s = await communityScene()
  const { service, communityId, general: channelId, cy, ada, eve } = s
  const [lowest, low] = [s.roleFor([]), s.roleFor([])]
  const bens = s.roleFor([s.ben])
  const spare = service.createChannel(communityId, 'spare').id
  const code = service.createInvite(communityId)
  const { botId } = service.createBot(ada.id, { name: 'Dice' })
  service.installBot(communityId, botId)
  service.ban(communityId, eve.id)
  const [inChannel, onCy] = [
    { communityId, channelId },
    { communityId, userId: cy.id },
  ]
  const keepers = PERM.INVITE | PERM.MANAGE_COMMUNITY
  const frames: [ClientFrame, number][] = [
    [{ type: 'community-update', communityId, name: 'Mine' }, PERM.MANAGE_COMMUNITY],
    [{ type: 'community-bot-install', communityId, botId, permissions: PERM.VIEW }, PERM.MANAGE_COMMUNITY],
    [{ type: 'community-bot-uninstall', communityId, botId }, PERM.MANAGE_COMMUNITY],
    [{ type: 'channel-create', communityId, kind: 'text', name: 'new', topic: 'news' }, PERM.MANAGE_CHANNELS],
    [{ type: 'channel-update', ...inChannel, name: 'mine', topic: 'me' }, PERM.MANAGE_CHANNELS],
    [{ type: 'channel-ai-set', ...inChannel, allow: true }, PERM.MANAGE_CHANNELS],
    [{ type: 'channel-reorder', communityId, orderedChannelIds: [spare, channelId] }, PERM.MANAGE_CHANNELS],
    [{ type: 'channel-delete', communityId, channelId: spare }, PERM.MANAGE_CHANNELS],
    [{ type: 'community-roles-reorder', communityId, orderedRoleIds: [bens, lowest, low] }, PERM.MANAGE_ROLES],
    [{ type: 'community-role-create', communityId, name: 'New', permissions: 0, rank: 1 }, PERM.MANAGE_ROLES],
    [{ type: 'community-role-update', communityId, roleId: low, name: 'Mine', color: 'gold' }, PERM.MANAGE_ROLES],
    [{ type: 'community-member-roles', ...onCy, add: [low], remove: [] }, PERM.MANAGE_ROLES],
    [{ type: 'channel-set-override', ...inChannel, roleId: low, allow: 0, deny: PERM.POST }, PERM.MANAGE_ROLES],
    [{ type: 'channel-overrides-req', ...inChannel }, PERM.MANAGE_ROLES],
    [{ type: 'community-overrides-req', communityId }, PERM.MANAGE_ROLES],
    [{ type: 'community-role-delete', communityId, roleId: low }, PERM.MANAGE_ROLES],
    [{ type: 'community-member-position-set', ...onCy, title: 'Cook', startDate: '2026-01-05' }, PERM.MANAGE_ORG],
    [{ type: 'community-invite-create', communityId, maxUses: 1, expiresIn: 60 }, PERM.INVITE],
    [{ type: 'community-invite-list', communityId }, keepers],
    [{ type: 'community-invite-revoke', communityId, code }, keepers],
    [{ type: 'community-audit-req', communityId, beforeTs: 1, action: 'x' }, PERM.VIEW_AUDIT_LOG],
    [{ type: 'community-bans-req', communityId }, PERM.KICK | PERM.BAN],
    [{ type: 'community-unban', communityId, userId: eve.id }, PERM.BAN],
    [{ type: 'community-remove-member', ...onCy, lockoutMs: 3_600_000 }, PERM.KICK],
    [{ type: 'community-ban', ...onCy }, PERM.BAN],
  ]
  return { ...s, bens, frames }
}

test('each administrative frame needs its own bit, no other will do, and each write is audited', async () => {
  const { service, communityId, ben, eve, ada, device, bens, frames } = await administration()
  const [member, stranger, owner] = [await device(ben), await device(eve), await device(ada)]
  const audited: string[] = []
  for (const [frame, bits] of frames) {
    const refused = { type: 'community-error', for: frame.type, ref: refusalRef(frame) }
    service.updateRole(bens, { permissions: ALL_PERMS & ~PERM.ADMINISTRATOR & ~bits })
    const entryCount = service.auditLog(communityId).length
    await owner.take()
    expect(await answersTo(member, frame)).toEqual([{ ...refused, error: REFUSALS.noRight }])
    expect(await answersTo(stranger, frame)).toEqual([{ ...refused, error: REFUSALS.outsider }])
    expect(await owner.take(), frame.type).toEqual([])
    expect(service.auditLog(communityId)).toHaveLength(entryCount)

    service.updateRole(bens, { permissions: bits })
    expect(await errorOf(member, frame), frame.type).toBeUndefined()
    const [newest] = service.auditLog(communityId)
    if (newest?.actorId === ben.id) audited.push(newest.action)
  }
  expect(audited.join(' ')).toBe(
    'community.update bot.update bot.uninstall channel.create channel.update channel.update community.update ' +
      'channel.delete role.reorder role.create role.update member.roles channel.override role.delete ' +
      'invite.create invite.revoke member.unban member.kick member.ban',
  )
})

test('no rubbish in any field makes a handler fail, not even from the owner', async () => {
  const { ada, device, frames, log } = await administration()
  const owner = await device(ada)
  for (const [frame] of frames) {
    for (const field of Object.keys(frame).filter((name) => name !== 'type')) {
      for (const value of [undefined, null, -1, 0.5, 1e308, 2 ** 32 + 1, '', '__proto__', [null], ['x'], {}]) {
        owner.sendRaw({ ...frame, [field]: value })
      }
    }
  }
  await owner.take()
  expect(log.filter((line) => !line.startsWith('ignored'))).toEqual([])
})

test('an administrator acts only below their own rank, and never as or on the owner', async () => {
  const { service, communityId, general, everyone, ada, ben, cy, eve, device, roleFor } = await communityScene()
  service.addMember(communityId, eve.id)
  const low = roleFor([])
  const own = roleFor([ben, cy], PERM.ADMINISTRATOR)
  const high = roleFor([])
  const foreign = service.createCommunity(ben.id)
  const admin = await device(ben)
  const onMember = (userId: string): ClientFrame[] => [
    { type: 'community-remove-member', communityId, userId },
    { type: 'community-ban', communityId, userId },
    { type: 'community-member-roles', communityId, userId, add: [low] },
  ]
  const onRole = (roleId: string): ClientFrame[] => [
    { type: 'community-role-update', communityId, roleId, name: 'Mine' },
    { type: 'community-role-delete', communityId, roleId },
    { type: 'community-member-roles', communityId, userId: eve.id, add: [low, roleId] },
    { type: 'community-member-roles', communityId, userId: eve.id, remove: [roleId] },
  ]
  const order = (...orderedRoleIds: string[]): ClientFrame => ({
    type: 'community-roles-reorder',
    communityId,
    orderedRoleIds,
  })
  const cases: [string, ClientFrame[]][] = [
    [REFUSALS.memberRank, [ada.id, cy.id, ben.id].flatMap(onMember)],
    [REFUSALS.memberRank, [{ type: 'community-member-position-set', communityId, userId: cy.id, title: 'Fool' }]],
    [REFUSALS.roleRank, [...onRole(own), ...onRole(high), order(own, high, low), order(high, low, own)]],
    [REFUSALS.roleRank, [{ type: 'community-role-create', communityId, name: 'Top', rank: 3 }]],
    [
      REFUSALS.roleRank,
      [{ type: 'channel-set-override', communityId, channelId: general, roleId: own, allow: 2, deny: 0 }],
    ],
    [REFUSALS.managedRole, [...onRole(everyone.id), order(high, own, everyone.id, low)]],
    [REFUSALS.staleOrder, [order(own, low), order(high, own, own)]],
    [REFUSALS.noRole, onRole(service.everyoneRole(foreign.id).id)],
    [REFUSALS.noChannel, [{ type: 'channel-delete', communityId: foreign.id, channelId: general }]],
    [
      REFUSALS.noInvite,
      [{ type: 'community-invite-revoke', communityId: foreign.id, code: service.createInvite(communityId) }],
    ],
    [REFUSALS.lastTextChannel, [{ type: 'channel-delete', communityId, channelId: general }]],
    [
      REFUSALS.badName,
      [
        { type: 'community-create', name: 'n'.repeat(65) },
        { type: 'community-update', communityId, name: ' ' },
      ],
    ],
    [REFUSALS.badTopic, [{ type: 'channel-update', communityId, channelId: general, topic: 't'.repeat(257) }]],
    [
      REFUSALS.notOwner,
      [
        { type: 'community-delete', communityId },
        { type: 'community-transfer-owner', communityId, userId: ben.id },
        { type: 'community-update', communityId, channelRetentionDays: 1 },
      ],
    ],
  ]
  const state = () => [service.communities(ada.id), service.roster(communityId)]
  const before = state()
  for (const [error, frames] of cases) {
    for (const frame of frames) expect(await errorOf(admin, frame), JSON.stringify(frame)).toBe(error)
  }
  admin.sendRaw({ type: 'community-update', communityId, kind: 'social', ownerId: ben.id })
  admin.send({
    type: 'community-role-update',
    communityId,
    roleId: everyone.id,
    permissions: everyone.permissions & ~PERM.VIEW,
  })
  await admin.take()
  expect(state()).toEqual(before)
})

test('only the bits that change must be grantable, also while a feature switch holds them back', async () => {
  const { service, communityId, general: channelId, ben, device, roleFor } = await communityScene()
  const roleId = roleFor([], PERM.BAN)
  roleFor([ben], PERM.MANAGE_ROLES | PERM.INVITE)
  service.setOverride(channelId, roleId, { allow: PERM.MANAGE_MESSAGES })
  service.updateCommunity(communityId, { disabledFeatures: ['invites'] })
  const manager = await device(ben)
  const edit = (permissions: number) =>
    errorOf(manager, { type: 'community-role-update', communityId, roleId, permissions })
  const override = (allow: number, deny: number) =>
    errorOf(manager, { type: 'channel-set-override', communityId, channelId, roleId, allow, deny })
  const create = (permissions: number) =>
    errorOf(manager, { type: 'community-role-create', communityId, name: 'New', permissions })

  const refused = [
    await edit(PERM.BAN | PERM.KICK),
    await edit(0),
    await override(0, 0),
    await create(PERM.ADMINISTRATOR),
  ]
  expect(refused).toEqual(Array(4).fill(REFUSALS.notGrantable))
  expect(await override(PERM.MANAGE_MESSAGES | PERM.INVITE, 0)).toBe(REFUSALS.notForChannels)
  const done = [
    await edit(PERM.BAN | PERM.INVITE),
    await override(PERM.MANAGE_MESSAGES, PERM.POST),
    await create(PERM.POST),
  ]
  expect(done).toEqual(Array(3).fill(undefined))
  expect(service.community(ben.id, communityId).roles.slice(1, 3)).toMatchObject([
    { id: roleId, rank: 2, permissions: PERM.BAN | PERM.INVITE },
    { name: 'New', rank: 1 },
  ])
})

test('a change of rights reaches open connections at once; the higher role wins, and a switch binds the owner', async () => {
  const { service, communityId, general: channelId, everyone, ada, ben, device, roleFor } = await communityScene()
  const [muted, speaker] = [roleFor([ben]), roleFor([])]
  const { id: messageId } = service.postInChannel(ben.id, channelId, 'hi')
  const [owner, member] = [await device(ada), await device(ben)]
  const inChannel = { communityId, channelId }
  async function mayPostAfter(change: ClientFrame) {
    await answersTo(owner, change)
    const mask = (await member.takeOnly('community-upsert')).at(-1)?.community.myPerms.channels[channelId]
    const [answer] = await answersTo(member, { type: 'channel-send', channelId, body: 'forged' })
    return [mask === undefined ? 'hidden' : (mask & PERM.POST) !== 0, answer?.type]
  }
  const override = (roleId: string, allow: number, deny: number): ClientFrame => ({
    type: 'channel-set-override',
    ...inChannel,
    roleId,
    allow,
    deny,
  })
  service.setOverride(channelId, speaker, { allow: PERM.POST })

  expect(await mayPostAfter(override(muted, 0, PERM.POST))).toEqual([false, 'channel-rejected'])
  const promote: ClientFrame = { type: 'community-member-roles', communityId, userId: ben.id, add: [speaker] }
  expect(await mayPostAfter(promote)).toEqual([true, 'channel-message'])
  const swap: ClientFrame = { type: 'community-roles-reorder', communityId, orderedRoleIds: [muted, speaker] }
  expect(await mayPostAfter(swap)).toEqual([false, 'channel-rejected'])
  expect(await mayPostAfter({ type: 'community-role-delete', communityId, roleId: muted })).toEqual([
    true,
    'channel-message',
  ])
  expect(await mayPostAfter(override(everyone.id, 0, PERM.VIEW))).toEqual(['hidden', 'channel-rejected'])

  service.updateCommunity(communityId, { disabledFeatures: ['reactions'] })
  expect(await answersTo(owner, { type: 'channel-react', ...inChannel, messageId, emoji: '👍', add: true })).toEqual([])
  expect(service.community(ada.id, communityId).myPerms).toMatchObject({
    community: ALL_PERMS & ~PERM.ADD_REACTIONS,
    authority: ALL_PERMS,
  })
})

test('a manager learns nothing of a hidden channel, and a reorder leaves it in its place', async () => {
  const { service, communityId, general, ada, ben, device, roleFor, privateChannel } = await communityScene()
  const channelId = privateChannel()
  const last = service.createChannel(communityId, 'last').id
  roleFor([ben], PERM.MANAGE_CHANNELS | PERM.MANAGE_ROLES | PERM.MANAGE_MESSAGES)
  const manager = await device(ben)
  const { id: messageId } = service.postInChannel(ada.id, channelId, 'treasure @Ben', {
    mentions: [{ userId: ben.id, name: 'Ben' }],
  })
  const lie = { communityId, channelId: general, messageId }
  const frames: ClientFrame[] = [
    { type: 'channel-history-req', communityId, channelId },
    { type: 'channel-history-req', communityId, channelId: general, aroundId: messageId },
    { type: 'channel-update', communityId, channelId, name: 'found' },
    { type: 'channel-delete', communityId, channelId },
    { type: 'channel-overrides-req', communityId, channelId },
    { type: 'channel-delete-msg', ...lie },
    { type: 'channel-pin', ...lie, pinned: true },
    { type: 'channel-send', channelId: general, body: '', forwardOf: { ref: `chan:${general}`, messageId } },
    { type: 'message-full-req', ref: `chan:${channelId}`, messageId },
    { type: 'message-search-req', query: 'secr' },
    { type: 'channel-reorder', communityId, orderedChannelIds: [channelId, last, general] },
  ]
  for (const frame of frames) manager.send(frame)
  expect(JSON.stringify([manager.greeting, await manager.take()])).not.toMatch(/treasure|vault/)
  expect(JSON.stringify(await answersTo(manager, { type: 'community-overrides-req', communityId }))).not.toContain(
    channelId,
  )
  expect(service.channelThread(ada.id, channelId).map(({ pinnedAt, mentions }) => [pinnedAt, mentions])).toEqual([
    [undefined, undefined],
  ])
  const texts = service.community(ada.id, communityId).channels.filter(({ kind }) => kind === 'text')
  expect(texts.map(({ name }) => name)).toEqual(['last', 'vault', 'general'])
})

test('what others do in a hidden channel is told to nobody who can’t see it', async () => {
  const { service, communityId, lounge, everyone, ada, ben, device, roleFor, privateChannel } = await communityScene()
  const vault = privateChannel()
  const roleId = roleFor([ben], PERM.MANAGE_CHANNELS | PERM.MANAGE_ROLES)
  service.setOverride(lounge, everyone.id, { deny: PERM.VIEW })
  const [owner, manager] = [await device(ada), await device(ben)]
  const acts: ClientFrame[] = [
    { type: 'voice-join', communityId, channelId: lounge },
    { type: 'channel-set-override', communityId, channelId: vault, roleId, allow: 0, deny: PERM.POST },
    { type: 'channel-send', channelId: vault, body: 'treasure' },
    { type: 'channel-typing', communityId, channelId: vault, isTyping: true },
    { type: 'channel-update', communityId, channelId: vault, name: 'cellar' },
  ]
  for (const act of acts) {
    expect(await errorOf(owner, act), act.type).toBeUndefined()
    expect(await manager.take(), act.type).toEqual([])
  }
  expect(JSON.stringify((await device(ben)).greeting)).not.toContain(lounge)
})
