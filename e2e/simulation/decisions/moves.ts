// What people decide and write, and what their networks do, each move with its weight.
import {
  assignableRoles,
  canEditRole,
  type GrantScope,
  grantScopeOf,
  memberAssignBlock,
} from '../../../shared/communities/authority.ts'
import { withPerm } from '../../../shared/communities/bot-perms.ts'
import { COMMUNITY_FEATURES, featureOff } from '../../../shared/communities/features.ts'
import type { CommunityRecord, RosterMember, UserRecord } from '../../../shared/frames/index.ts'
import { type ChannelPermFlags, channelPermsFrom, hasPerm } from '../../../shared/permissions.ts'
import { overrideOf, triStateOf, withTriState } from '../../../src/domains/communities/roles/overrides.ts'
import type { Roster } from '../../../src/domains/communities/types.ts'
import type { Dice } from '../dice.ts'
import type { Device } from './device.ts'
import { BOT_RIGHTS, CHANNEL_RIGHTS, matter, ROLE_RIGHTS } from './matters.ts'
import type { World } from './world.ts'

interface Turn {
  world: World
  device: Device
  dice: Dice
}

/** With the community as the device shows it. */
interface CommunityTurn extends Turn {
  community: CommunityRecord
  roster: Roster
  scope: GrantScope
  actions: Device['client']['communities']['actions']
  /** Lays what was decided here, and hasn't arrived, over the values with which a form would open. */
  expected: Device['client']['channel']['expected']
}

type Move = [weight: number, play: (turn: Turn) => void]

/** Screens offer it only to someone with that right. */
const whoMay = (right: keyof ChannelPermFlags, play: (turn: CommunityTurn) => void) => (turn: Turn) => {
  const { client, account, known } = turn.device
  const { actions, state } = client.communities
  const { community } = known
  if (!community || !channelPermsFrom(community.myPerms)[right]) return
  const roster = state.get().communityRosters[community.id]
  if (!roster) return void actions.requestRoster(community.id)
  const self = { userId: account.id, roleIds: roster[account.id]?.roleIds ?? [] }
  play({
    ...turn,
    community,
    roster,
    actions,
    expected: client.channel.expected,
    scope: grantScopeOf(community, self, community.myPerms),
  })
}

function pickFrom<Item>(dice: Dice, items: readonly Item[], use: (item: Item) => void): void {
  if (items.length > 0) use(dice.pick(items))
}

const grantable = (rights: Readonly<Record<string, number>>, scope: GrantScope) =>
  Object.entries(rights).filter(([, bit]) => hasPerm(scope.grantable, bit))

const editableRoles = ({ roles }: CommunityRecord, scope: GrantScope) =>
  roles.filter((each) => canEditRole(each, scope))

const onMember = (play: (turn: CommunityTurn, member: RosterMember) => void) => (turn: CommunityTurn) => {
  const member = turn.roster[turn.world.bea.id]
  if (member) play(turn, member)
}

const changeOverride = ({ world, device, dice, community, scope, actions, expected }: CommunityTurn) =>
  pickFrom(dice, community.channels, ({ id: channelId }) => {
    const overrides = device.known.overrides?.[channelId]
    if (!overrides) return void actions.requestChannelOverrides(community.id, channelId)
    pickFrom(dice, editableRoles(community, scope), ({ id: roleId }) => {
      const rights = grantable(dice.chance(0.5) ? { View: CHANNEL_RIGHTS.View } : CHANNEL_RIGHTS, scope)
      pickFrom(dice, rights, ([right, bit]) => {
        const held = { communityId: community.id, channelId, roleId, ...overrideOf(overrides, roleId) }
        const draft = expected({ type: 'channel-set-override', ...held })
        const to = dice.pick((['allow', 'deny', 'inherit'] as const).filter((each) => each !== triStateOf(draft, bit)))
        const { allow, deny } = withTriState(draft, bit, to)
        const save = () => actions.setChannelOverride(community.id, channelId, roleId, allow, deny)
        const hides = right === 'View' && to === 'deny' && channelId
        world.decide(device, { [matter.override(right, roleId, channelId)]: to }, save, { hides })
      })
    })
  })

const changeRights = ({ world, device, dice, community, scope, actions, expected }: CommunityTurn) =>
  pickFrom(dice, editableRoles(community, scope), ({ id: roleId, permissions: held }) =>
    pickFrom(dice, grantable(ROLE_RIGHTS, scope), ([right, bit]) => {
      const update = { type: 'community-role-update', communityId: community.id, roleId, permissions: held } as const
      const { permissions } = expected(update)
      const to = !hasPerm(permissions, bit)
      const save = () => actions.updateRole(community.id, roleId, { permissions: withPerm(permissions, bit, to) })
      world.decide(device, { [matter.right(right, roleId)]: to }, save)
    }),
  )

function switchFeature({ world, device, dice, community, actions, expected }: CommunityTurn) {
  const { id: communityId, disabledFeatures: held = [] } = community
  const off = expected({ type: 'community-update', communityId, disabledFeatures: held }).disabledFeatures
  const feature = dice.pick(COMMUNITY_FEATURES)
  const on = featureOff(off, feature)
  const disabledFeatures = COMMUNITY_FEATURES.filter((each) => (each === feature ? !on : featureOff(off, each)))
  const save = () => actions.updateCommunity(communityId, { disabledFeatures })
  world.decide(device, { [matter.feature(feature)]: on }, save)
}

function renameCommunity({ world, device, community, actions }: CommunityTurn) {
  const name = world.newText('Yard')
  world.decide(device, { [matter.nameOf(community.id)]: name }, () => actions.updateCommunity(community.id, { name }))
}

const renameChannel = ({ world, device, dice, community, actions }: CommunityTurn) =>
  pickFrom(dice, community.channels, ({ id }) => {
    const name = world.newText('channel')
    world.decide(device, { [matter.nameOf(id)]: name }, () => actions.updateChannel(community.id, id, { name }))
  })

const renameRole = ({ world, device, dice, community, scope, actions }: CommunityTurn) =>
  pickFrom(dice, assignableRoles(community.roles, scope), ({ id }) => {
    const name = world.newText('role')
    world.decide(device, { [matter.nameOf(id)]: name }, () => actions.updateRole(community.id, id, { name }))
  })

function deleteRole({ world, device, community, scope, actions }: CommunityTurn) {
  const { roleId } = world
  if (!assignableRoles(community.roles, scope).some(({ id }) => id === roleId)) return
  const save = () => actions.deleteRole(community.id, roleId)
  world.decide(device, { [matter.presence(roleId)]: false }, save, { hides: 'all' })
}

function addOrRemoveBot({ world, device, community, actions }: CommunityTurn) {
  const { botId } = world
  const isHere = community.bots?.some((bot) => bot.botId === botId)
  if (isHere) {
    const remove = () => actions.uninstallCommunityBot(community.id, botId)
    return world.decide(device, { [matter.presence(botId)]: false }, remove, { hides: 'all' })
  }
  const install = () => actions.installCommunityBot(community.id, botId, BOT_RIGHTS.View)
  const rights = Object.keys(BOT_RIGHTS).map((right) => [matter.right(right, botId), right === 'View'])
  world.decide(device, { [matter.presence(botId)]: true, ...Object.fromEntries(rights) }, install)
}

function changeBot({ world, device, dice, community, scope, actions, expected }: CommunityTurn) {
  const bot = community.bots?.find(({ botId }) => botId === world.botId)
  // Its card stays until the removal has arrived.
  const isRemoved = device.waiting.some(({ type }) => type === 'community-bot-uninstall')
  if (!bot || isRemoved) return
  pickFrom(dice, grantable(BOT_RIGHTS, scope), ([right, bit]) => {
    const { botId, permissions: held } = bot
    const install = { type: 'community-bot-install', communityId: community.id, botId, permissions: held } as const
    const { permissions } = expected(install)
    const to = !hasPerm(permissions, bit)
    const save = () => actions.installCommunityBot(community.id, botId, withPerm(permissions, bit, to))
    world.decide(device, { [matter.right(right, bot.botId)]: to }, save, { hides: right === 'View' && !to && 'all' })
  })
}

const giveOrTakeRole = onMember(({ world, device, dice, community, scope, actions }, member) => {
  if (memberAssignBlock(member, { ...community, selfId: device.account.id, scope })) return
  pickFrom(dice, assignableRoles(community.roles, scope), ({ id }) => {
    const gives = !member.roleIds.includes(id)
    const [add, remove] = gives ? [[id]] : [undefined, [id]]
    const save = () => actions.setMemberRoles(community.id, member.userId, add, remove)
    world.decide(device, { [matter.role(member.userId, id)]: gives }, save, { hides: !gives && 'all' })
  })
})

const kick = onMember(({ world, device, community, scope, actions }, member) => {
  if (!scope.outranksMember(member)) return
  const save = () => actions.removeCommunityMember(community.id, member.userId)
  world.decide(device, { [matter.presence(member.userId)]: false }, save, { hides: 'all' })
})

const ban = onMember(({ world, device, community, scope, actions }, member) => {
  if (!scope.outranksMember(member)) return
  const changes = { [matter.presence(member.userId)]: false, [matter.ban(member.userId)]: true }
  const save = () => actions.banCommunityMember(community.id, member.userId)
  world.decide(device, changes, save, { hides: 'all' })
})

function liftBan({ world, device, community, roster, actions }: CommunityTurn) {
  const { id } = world.bea
  if (!roster[id])
    world.decide(device, { [matter.ban(id)]: false }, () => actions.unbanCommunityMember(community.id, id))
}

/** With a link that the owner has sent. */
function comeBack({ world }: Turn) {
  const device = world.devices.find(({ account }) => account === world.bea)
  if (!device || device.known.community) return
  const { actions, state } = device.client.communities
  const code = world.inviteCode
  if (!state.get().inviteInfoByCode[code]?.valid) return actions.peekInvite(code)
  world.decide(device, { [matter.presence(world.bea.id)]: true }, () => actions.acceptCommunityInvite(code))
}

function leave({ world, device }: Turn) {
  const { community } = device.known
  if (!community || device.account !== world.bea) return
  const { actions } = device.client.communities
  world.decide(device, { [matter.presence(world.bea.id)]: false }, () => actions.leaveCommunity(community.id))
}

const write = ({ world, device, dice }: Turn) =>
  pickFrom(dice, device.known.community?.channels ?? [], ({ id }) => world.write(device, id))

/** After a start, the window has nothing to change until the account has been heard of. */
const ofOneself = (play: (turn: Turn, self: UserRecord) => void) => (turn: Turn) => {
  const { self } = turn.device.known
  if (self) play(turn, self)
}

const changeBio = ofOneself(({ world, device }, { id }) => {
  const bio = world.newText('bio')
  world.decide(device, { [matter.own('bio', id)]: bio }, () => device.client.friends.actions.setBio(bio))
})

const changeStatus = ofOneself(({ world, device }, { id }) => {
  const text = world.newText('status')
  const save = () => device.client.friends.actions.setCustomStatus({ text, expiresAt: null })
  world.decide(device, { [matter.own('status', id)]: text }, save)
})

const changePicture = ofOneself(({ world, device, dice }, { id, avatarUrl }) => {
  const { channel, pictures } = device.client
  // The upload reaches the service at once, but mustn't overtake what was done before it.
  if (channel.isLive() && device.waiting.length === 0 && dice.chance(0.6)) return world.setPicture(device)
  if (avatarUrl) world.decide(device, { [matter.own('picture', id)]: '' }, pictures.clearAvatar)
})

const changePrivacy = ofOneself(({ world, device, dice }, { id, readReceipts = true, shareLastSeen = true }) => {
  const { dms, friends } = device.client
  const [what, shows, set] = dice.pick([
    ['read receipts', readReceipts, dms.actions.setReadReceipts],
    ['last seen', shareLastSeen, friends.actions.setShareLastSeen],
  ] as const)
  world.decide(device, { [matter.own(what, id)]: !shows }, () => set(!shows))
})

const withFriend = (play: (turn: Turn, friendId: string) => void) => (turn: Turn) => {
  const [friend] = turn.device.client.friends.state.get().friends
  if (friend) play(turn, friend.userId)
}

const mute = withFriend(({ world, device }, friendId) => {
  const { channel, conversations } = device.client
  const held = { convoId: friendId, mutedUntil: device.known.mutes?.get(friendId) ?? 0 }
  const { mutedUntil } = channel.expected({ type: 'conversation-mute', ...held })
  const until = mutedUntil ? 0 : world.newTime()
  const save = () => conversations.actions.setConvoMute(friendId, until)
  world.decide(device, { [matter.mute(device.account.id, friendId)]: until }, save)
})

const blockOrNot = withFriend(({ world, device }) => {
  const { actions } = device.client.friends
  const { id } = world.olga // friends with nobody
  const isBlocked = device.known.blockedIds?.includes(id)
  const save = () => (isBlocked ? actions.unblockUser(id) : actions.blockUser(id))
  world.decide(device, { [matter.block(device.account.id, id)]: !isBlocked }, save)
})

const closeConversation = withFriend(({ world, device }, friendId) => {
  const { actions } = device.client.conversations
  const close = () => actions.hideConvo(friendId)
  world.decide(device, { [matter.listing(device.account.id, friendId)]: false }, close, { isSeen: true })
})

const writeToFriend = withFriend(({ world, device }, friendId) =>
  device.client.dms.actions.sendDm(friendId, world.newText('hello')),
)

function goOffline({ device }: Turn) {
  device.network.change({ offline: true })
  device.network.cut()
}

function fallSilent({ device, dice }: Turn) {
  device.network.silence(...dice.pick([['up'], ['down'], ['up', 'down']] as const))
}

export const MOVES: Readonly<Record<string, Move>> = {
  'change permissions of a channel': [8, whoMay('canManageRoles', changeOverride)],
  'change rights of a role': [5, whoMay('canManageRoles', changeRights)],
  'give or take a role': [3, whoMay('canManageRoles', giveOrTakeRole)],
  'rename a role': [1, whoMay('canManageRoles', renameRole)],
  'delete a role': [1, whoMay('canManageRoles', deleteRole)],
  'rename a channel': [2, whoMay('canManageChannels', renameChannel)],
  'rename the community': [1, whoMay('canManageCommunity', renameCommunity)],
  'switch a feature': [3, whoMay('canManageCommunity', switchFeature)],
  'change rights of the bot': [4, whoMay('canManageCommunity', changeBot)],
  'add or remove the bot': [2, whoMay('canManageCommunity', addOrRemoveBot)],
  kick: [2, whoMay('canKick', kick)],
  ban: [1, whoMay('canBan', ban)],
  'lift a ban': [1, whoMay('canBan', liftBan)],
  'come back': [4, comeBack],
  leave: [1, leave],
  write: [10, write],
  'change the bio': [2, changeBio],
  'change the status': [1, changeStatus],
  'change the picture': [3, changePicture],
  'change the privacy': [2, changePrivacy],
  mute: [2, mute],
  'block or unblock': [2, blockOrNot],
  'close a conversation': [2, closeConversation],
  'write to a friend': [2, writeToFriend],
  restart: [2, ({ device }) => device.restart()],
  wake: [2, ({ device }) => device.client.channel.gwRef.current?.verifyLiveness()],
  'lose the link': [4, ({ device }) => device.network.cut()],
  'go offline': [6, goOffline],
  'fall silent': [3, fallSilent],
  'slow down': [1, ({ device, dice }) => device.network.change({ maxDelayMs: dice.pick([500, 4000]) })],
  'come back online': [5, ({ device }) => device.network.change({ offline: false })],
  recover: [4, ({ device }) => device.network.heal()],
}
