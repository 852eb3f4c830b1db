// Three friends with two groups and five devices go through spells of bad network. After each, every device must equal the service.
import { deepStrictEqual } from 'node:assert'
import { createMemoryService } from '../../service/index.ts'
import { errorText } from '../../shared/errors.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { storedThread } from './conversations.ts'
import { Device } from './device.ts'
import { seededDice } from './dice.ts'
import { dealDeck } from './moves.ts'
import {
  checkChanges,
  checkCounts,
  checkGroups,
  checkLastEdits,
  checkLists,
  checkNoneUnanswered,
  checkSends,
  checkThread,
} from './oracle.ts'
import { passTime } from './time.ts'

const DEVICES_OF = { Ada: 2, Ben: 2, Cy: 1 }
const SPELLS = 4
const TURNS_PER_SPELL = 35
const PAUSES_MS = [0, 0, 0, 5, 20, 100, 100, 1000, 1000, 4000, 20_000]
const HEALING_MS = 150_000 // the slowest frame, the longest silence and the longest back-off, one after the other
const ROUND_TRIP_MS = 200
const MAX_PAGES = 40

function createWorld(seed: number) {
  const dice = seededDice(seed)
  const clock = manualClock()
  const complaints: string[] = []
  const service = createMemoryService({ clock, random: dice.random, log: (line) => complaints.push(line) })
  const around = { service, clock, dice, changes: new Map<string, Set<string>>(), stored: new Map<string, string>() }

  const people = Object.entries(DEVICES_OF).map(([name, count]) => ({ account: service.createAccount(name), count }))
  for (const [index, { account }] of people.entries()) {
    for (const { account: other } of people.slice(0, index)) {
      service.makeFriends(account.id, other.id)
      service.postMany(account.id, other.id, dice.pick([0, 3, 49, 130]))
    }
  }
  const ids = people.map(({ account }) => account.id)
  const [ownerId = '', , keeperId = ''] = ids
  const [crewId = '', clubId = ''] = ['Crew', 'Club'].map((name) => service.createGroup(ownerId, ids, name).id)
  for (const groupId of [crewId, clubId]) service.postManyInGroup(ownerId, groupId, dice.pick([0, 3, 49, 130]))

  const devices = people.flatMap(({ account, count }) =>
    Array.from({ length: count }, (_, index) => new Device(`${account.displayName} ${index + 1}`, account, around)),
  )
  const friendsOf = (device: Device) => ids.filter((id) => id !== device.account.id)
  const convosOf = (device: Device) => [...friendsOf(device), ...service.groups(device.account.id).map(({ id }) => id)]

  const pass = (ms: number) => passTime(clock, ms)
  return { ...around, devices, friendsOf, convosOf, clubId, keeperId, complaints, pass, story: [] as string[] }
}

type World = ReturnType<typeof createWorld>

async function misbehave(world: World) {
  const { dice, devices, story } = world
  const deck = dealDeck(dice)
  const pauses = PAUSES_MS.slice(0, 4 + dice.below(PAUSES_MS.length))
  let device = dice.pick(devices)
  for (let turn = 0; turn < TURNS_PER_SPELL; turn++) {
    // Faults hide in what follows closely on one device.
    if (dice.chance(0.15)) device = dice.pick(devices)
    const [move, pauseMs] = [dice.pick(deck), dice.pick(pauses)]
    const [friendId, convoId] = [dice.pick(world.friendsOf(device)), dice.pick(world.convosOf(device))]
    move.play({ ...world, device, friendId, convoId })
    story.push(`${device.name}: ${move.name}, and ${pauseMs} ms pass`)
    await world.pass(pauseMs)
  }
}

async function heal({ devices, dice, pass, story }: World) {
  for (const { name, network } of devices) {
    const losesLink = dice.chance(0.3)
    if (losesLink) network.cut()
    network.heal()
    story.push(`${name}: the network heals${losesLink ? ', too late for the socket' : ''}`)
  }
  await pass(HEALING_MS)
  for (const device of devices) {
    checkNoneUnanswered(device)
    device.retryFailed()
  }
  await pass(ROUND_TRIP_MS)
}

/** Checks what the screens would show, without asking the service for anything more. */
function checkAsItStands({ devices, service, friendsOf, convosOf, stored, complaints }: World) {
  deepStrictEqual(complaints, [], 'the service complained')
  for (const device of devices) {
    checkSends(device, [...stored.values()])
    checkLists(device, service, friendsOf(device))
    checkGroups(device, service)
    for (const convoId of convosOf(device)) {
      checkChanges(device, service, convoId)
      checkLastEdits(devices, storedThread(service, device.account.id, convoId))
      checkCounts(device, service, convoId)
    }
    const { openId } = device.client.view
    if (openId) checkThread(device, service, openId)
  }
}

async function readEverything({ devices, service, convosOf, pass, story }: World) {
  for (const device of devices) {
    for (const convoId of convosOf(device)) {
      story.push(`${device.name} opens a conversation and scrolls to its start`)
      device.open(convoId)
      await pass(ROUND_TRIP_MS)
      for (let page = 0; page < MAX_PAGES && device.state.hasMore[convoId]; page++) {
        device.in(convoId).loadOlder()
        await pass(ROUND_TRIP_MS)
      }
      const { hasMore, hasMoreNewer } = device.state
      deepStrictEqual([hasMore[convoId], hasMoreNewer[convoId]], [false, false], 'an end is not reached')
      checkThread(device, service, convoId)
    }
  }
}

/** Fails with the first difference and everything that led to it. The same seed gives the same run. */
export async function simulate(seed: number): Promise<void> {
  const world = createWorld(seed)
  try {
    await world.pass(ROUND_TRIP_MS)
    for (const device of world.devices) device.open(world.dice.pick(world.convosOf(device)))
    for (let spell = 0; spell < SPELLS; spell++) {
      await misbehave(world)
      await heal(world)
      checkAsItStands(world)
    }
    await readEverything(world)
    checkAsItStands(world)
  } catch (cause) {
    throw new Error([`Seed ${seed}: ${errorText(cause)}`, ...world.story].join('\n  '), { cause })
  }
}
