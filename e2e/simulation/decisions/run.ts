// People decide things through spells of bad network. After each, what they decided holds, or they have been told.
import { deepStrictEqual, ok } from 'node:assert'
import { errorText } from '../../../shared/errors.ts'
import { seededDice } from '../dice.ts'
import { MOVES } from './moves.ts'
import { createWorld, type World } from './world.ts'

const SPELLS = 3
const TURNS_PER_SPELL = 30
const TURNS = SPELLS * TURNS_PER_SPELL
const PAUSES_MS = [0, 0, 0, 20, 100, 100, 1000, 4000, 20_000]
const HEALING_MS = 150_000 // the slowest frame, the longest silence and the longest back-off, one after the other
const ROUND_TRIP_MS = 200

/** Each turn has dice of its own, so that the others stay as they are when it is left out. */
async function misbehave(world: World, seed: number, spell: number, skipped: ReadonlySet<number>) {
  const { devices, story } = world
  const spellDice = seededDice(seed * SPELLS + spell)
  const deck = Object.entries(MOVES)
    .filter(() => spellDice.chance(0.6))
    .flatMap(([name, [weight, play]]) => Array.from({ length: weight }, () => ({ name, play })))
  let device = spellDice.pick(devices)
  for (let turn = spell * TURNS_PER_SPELL; turn < (spell + 1) * TURNS_PER_SPELL; turn++) {
    // Faults hide in what follows closely on one device.
    if (spellDice.chance(0.25)) device = spellDice.pick(devices)
    const [move, pauseMs] = [spellDice.pick(deck), spellDice.pick(PAUSES_MS)]
    if (skipped.has(turn)) continue
    const told = story.length
    move.play({ world, device, dice: seededDice(seed * TURNS + turn) })
    if (story.length === told) story.push(`${device.name}: ${move.name}`)
    if (pauseMs > 0) story.push(`${pauseMs} ms pass`)
    await world.pass(pauseMs)
  }
}

async function heal({ devices, story, pass }: World) {
  story.push('The networks heal')
  for (const { network } of devices) network.heal()
  await pass(HEALING_MS)
}

async function check({ devices, complaints, judge, shownBy, truth, pass }: World) {
  deepStrictEqual(complaints, [], 'the service complained')
  for (const { name, client, waiting } of devices) {
    ok(client.channel.isLive(), `${name} isn't connected`)
    deepStrictEqual(waiting, [], `${name} still holds what was decided`)
  }
  judge.checkOutcomes()

  for (const device of devices) device.openSettings()
  await pass(ROUND_TRIP_MS)
  const held = truth()
  for (const device of devices) {
    for (const [matter, value] of shownBy(device))
      ok(held.get(matter) === value, `${device.name} shows “${matter}: ${value}”, the service ${held.get(matter)}`)
  }
}

interface Failure {
  reason: string
  story: readonly string[]
}

async function play(seed: number, skipped: ReadonlySet<number>): Promise<Failure | null> {
  const world = createWorld(seed)
  const named = (line: string) => [...world.names].reduce((text, [id, name]) => text.replaceAll(id, name), line)
  try {
    await world.pass(ROUND_TRIP_MS)
    for (const device of world.devices) device.openSettings()
    await world.pass(ROUND_TRIP_MS)
    for (let spell = 0; spell < SPELLS; spell++) {
      await misbehave(world, seed, spell, skipped)
      await heal(world)
      await check(world)
    }
    return null
  } catch (cause) {
    return { reason: named(errorText(cause)), story: world.story.map(named) }
  } finally {
    for (const { client } of world.devices) client.stop()
  }
}

/** Leaves out turns for as long as the run still fails in the same way. */
async function shortened(seed: number, failure: Failure): Promise<Failure> {
  const kindOf = ({ reason }: Failure) => reason.replace(/“.*?”|\d+|from .* to /g, '')
  let [skipped, shortest, size] = [new Set<number>(), failure, TURNS_PER_SPELL]
  while (size >= 1) {
    const before = skipped.size
    for (let from = 0; from < TURNS; from += size) {
      const fewer = new Set([...skipped, ...Array.from({ length: size }, (_, index) => from + index)])
      const outcome = fewer.size > skipped.size ? await play(seed, fewer) : null
      if (outcome && kindOf(outcome) === kindOf(failure)) [skipped, shortest] = [fewer, outcome]
    }
    if (size > 1 || skipped.size === before) size = Math.floor(size / 2)
  }
  return shortest
}

/** Fails with the shortest history that shows the fault. The same seed gives the same run. */
export async function simulateDecisions(seed: number): Promise<void> {
  const failure = await play(seed, new Set())
  if (!failure) return
  const { reason, story } = await shortened(seed, failure)
  throw new Error([`Seed ${seed}: ${reason}`, ...story].join('\n  '))
}
