// A setting waits as what the person changed of it, and is laid over what the server holds by the time it can go.
import type { ClientFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry, SettingValues } from '../../../shared/outbox.ts'

/** What is decided one by one: a name, a right, a switch. An absent part is off. */
export type Parts = Readonly<Record<string, unknown>>

/** What a frame sets, as the slice that holds it knows it. */
export interface Setting {
  /** The same for every frame that sets it. */
  key: string
  /**
   * The same for settings that one change can alter together, as a change of a series does its sittings. What one of them
   * was set to here counts as one's own in all of them: too wide a family overwrites what other people chose.
   */
  family?: string
  /** As last heard: null when it is gone, and undefined before the first news. `setAt` says when it was last decided. */
  held: SettingValues | null | undefined
  /** Whether this connection has told it. */
  isFresh: boolean
  /** Ask for it, where the server doesn't tell by itself. */
  reads?: readonly ClientFrame[]
  sets: SettingValues
  /** Nothing that the server holds shows whether it arrived: a new picture gets an address of its own. */
  isUntold?: boolean
  /** Without these, each value is one part. */
  split?(values: SettingValues): Parts
  join?(parts: Parts): SettingValues
  labelOf?(part: string): string | undefined
  /** Whether the part decides who may read. */
  isForReaders?(part: string): boolean
}

export type SettingOf = (frame: ClientFrame) => Setting | undefined

/** What one entry changes of a setting. */
export interface Change {
  entry: OutboxEntry
  setting: Setting
  /** The parts that the person changed. */
  parts: readonly string[]
  wanted: Parts
}

/** What a frame names: a field that is `undefined` isn't written. */
export const namedIn = (frame: SettingValues): SettingValues =>
  Object.fromEntries(Object.entries(frame).filter(([, value]) => value !== undefined))

const same = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b)
const pick = (from: Parts, names: readonly string[]): Parts =>
  Object.fromEntries(names.map((name) => [name, from[name]]))
const split = (setting: Setting, values: SettingValues = {}) => setting.split?.(values) ?? values
const join = (setting: Setting, parts: Parts) => setting.join?.(parts) ?? parts

const fieldsOf = ({ msg }: OutboxEntry, { sets }: Setting) => Object.keys(sets).filter((name) => name in msg)

export function changeIn(entry: OutboxEntry, settingOf: SettingOf): Change | undefined {
  const setting = entry.before && settingOf(entry.msg)
  if (!setting) return undefined
  const seen = entry.before?.at(-1)
  const wanted = split(setting, { ...seen, ...setting.sets })
  const steps = (entry.before ?? []).map((values) => split(setting, values))
  // A value that the frame names counts as changed also when an earlier change, which may be lost, has set the same.
  const isChanged = (part: string) =>
    (part in setting.sets ? steps : steps.slice(-1)).some((step) => !same(step[part], wanted[part]))
  const names = new Set([...steps, wanted].flatMap((parts) => Object.keys(parts)))
  const parts = [...names].filter((part) => part !== 'setAt' && isChanged(part))
  return { entry, setting, parts, wanted }
}

/** The frame as it is written: of what falls into parts, the server is told what the person saw of the rest. */
export function withBase(entry: OutboxEntry, settingOf: SettingOf): ClientFrame {
  const setting = entry.before && settingOf(entry.msg)
  if (!setting?.split || !setting.join) return entry.msg
  const base = pick(entry.before?.at(-1) ?? {}, fieldsOf(entry, setting))
  return { ...entry.msg, ...{ base } }
}

const withChange = (held: Parts, { wanted, parts }: Change): Parts => ({
  ...held,
  ...pick(wanted, parts),
  setAt: null, // the server will say when
})

/** What the server holds, and what each of these own changes makes of it. The last is what the person has in mind. */
export function stepsOf(setting: Setting, own: readonly Change[]): SettingValues[] | undefined {
  if (!setting.held) return undefined
  const steps = [split(setting, setting.held)]
  for (const change of own) steps.push(withChange(steps.at(-1) ?? {}, change))
  return steps.map((parts) => join(setting, parts))
}

const familyOf = ({ key, family = key }: Setting) => family

/**
 * Returns the entry with only what can still go, over what the server holds with the own changes `onTheWire`; undefined
 * when nothing is left to write. `lost` are the parts that are given up. Of several own changes the last decides; of who
 * may read, the last before the next words, `soon`. What the server holds may be one's own doing, by a `written` change.
 */
export function revised(
  { entry, setting, parts, wanted }: Change,
  written: readonly Change[],
  onTheWire: readonly Change[],
  later: readonly Change[],
  soon: readonly Change[],
) {
  const isChosenAnew = (part: string) =>
    (setting.isForReaders?.(part) ? soon : later).some((change) => change.parts.includes(part))
  const own = parts.filter((part) => !isChosenAnew(part))
  if (!setting.held || !setting.isFresh) return { lost: own }

  const now = onTheWire.reduce(withChange, split(setting, setting.held))
  const told = split(setting, entry.before?.[0])
  const isAsTold = (part: string) => same(told[part], now[part]) && told.setAt === setting.held?.setAt
  const family = written.filter((own) => familyOf(own.setting) === familyOf(setting))
  const isOwn = (part: string) => family.some((own) => own.parts.includes(part) && same(own.wanted[part], now[part]))
  const isOpen = (part: string) => !same(now[part], wanted[part])
  const open = own.filter(isOpen)
  const free = entry.written ? [] : open.filter((part) => isAsTold(part) || isOwn(part))
  // What the frame sets without naming it can't be left out: that a bot is installed, or each day of a range.
  const implied = Object.keys(setting.sets).filter((name) => !(name in entry.msg) && !isChosenAnew(name))
  const going = implied.some((part) => isOpen(part) && !free.includes(part)) ? [] : free
  const lost = open.filter((part) => !going.includes(part))
  if (going.length === 0) return { lost }

  const values = join(setting, { ...now, ...pick(wanted, going) })
  const msg = { ...entry.msg, ...pick(values, fieldsOf(entry, setting)) }
  return { lost, going: { ...entry, msg, before: [join(setting, now)] } }
}
