// What all handlers of the `secret` channels share: first the arguments are checked, then the login, and only then
// is the vault called.

import type { AnswerOf, Channel } from '../../bridge/channel.ts'
import type { RingStep } from '../../bridge/secret-records.ts'
import { isRecord } from '../../shared/json.ts'
import type { RosterPage } from '../../shared/secret/pins/types.ts'
import { SECRET_PLATFORMS } from '../../shared/secret/platform.ts'
import { type Handler, handle } from '../ipc.ts'
import { NOT_THIS_LOGIN } from '../secret/binding.ts'
import { binding, currentService, loadVaults } from '../secret/host.ts'
import type { SecretVault } from '../secret/vault/vault.ts'

type Test<Value> = (value: unknown) => value is Value
type Tested<Tests> = { [Name in keyof Tests]: Tests[Name] extends Test<infer Value> ? Value : never }

const ID_MAX_CHARS = 128
const DATA_MAX_CHARS = 40_000
const BUNDLE_MAX_CHARS = 140_000
const BUNDLES_MAX = 256
const LISTING_MAX = 1024

/**
 * Serves a channel that needs the vault. The handler runs once the vault is loaded, in the order of the calls.
 * `shownServer` finds, in the arguments, the address of the sign-in screen's server.
 */
export function serve<C extends Channel<'request'>>(
  channel: C,
  handler: (vault: SecretVault, ...args: Parameters<Handler<C>>) => AnswerOf<C> | Promise<AnswerOf<C>>,
  shownServer: (...args: Parameters<Handler<C>>) => unknown = () => undefined,
): void {
  handle(channel, async (...args) => {
    const vaultOf = await loadVaults()
    const service = currentService(textOf(Reflect.apply(shownServer, undefined, args)))
    return Reflect.apply(handler, undefined, [vaultOf(service), ...args])
  })
}

export const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

export function checked<Value>(value: unknown, test: Test<Value>): Value {
  if (!test(value)) throw new Error('bad input')
  return value
}

export const hasFields =
  <Tests extends Record<string, Test<unknown>>>(tests: Tests) =>
  (value: unknown): value is Tested<Tests> =>
    isRecord(value) && Object.entries(tests).every(([name, test]) => test(value[name]))

/** A copy with the tested members alone. */
export function checkedFields<Tests extends Record<string, Test<unknown>>>(
  value: unknown,
  tests: Tests,
): Tested<Tests> {
  const fields = checked(value, isRecord)
  return checked(Object.fromEntries(Object.keys(tests).map((name) => [name, fields[name]])), hasFields(tests))
}

export const isId =
  (max = ID_MAX_CHARS) =>
  (value: unknown): value is string =>
    typeof value === 'string' && value.length >= 1 && value.length <= max

export const isB64 =
  (max: number) =>
  (value: unknown): value is string =>
    isId(max)(value) && /^[\w-]+$/.test(value)

export const isOneOf =
  <const Values extends readonly unknown[]>(...values: Values) =>
  (value: unknown): value is Values[number] =>
    values.includes(value)

/** `Array.from` fills the holes of a sparse list, which `every` would pass over. */
export const isListOf =
  <Item>(test: Test<Item>, max: number) =>
  (value: unknown): value is Item[] =>
    Array.isArray(value) && value.length <= max && Array.from(value).every((item) => test(item))

export const isOptional =
  <Value>(test: Test<Value>) =>
  (value: unknown): value is Value | undefined =>
    value === undefined || test(value)

export const isData = isB64(DATA_MAX_CHARS)
/** A key, a hash, or the shorter id of a device or a history key. */
export const isKey = isB64(43)
export const isFlag = isOneOf(true, false)
export const isLabel = isId(40)
export const isPlatform = isOneOf(...SECRET_PLATFORMS)
export const isSafeInteger = (value: unknown): value is number => Number.isSafeInteger(value)
export const isEpoch = (value: unknown): value is number => isSafeInteger(value) && value >= 0

/** What is inside is for the walk to judge: a fault there turns a pin red, and fails no call. */
export const isPage = (value: unknown): value is RosterPage => isRecord(value)

const RING_ANSWERS = [
  isOneOf(null, undefined, 'retry', 'stale', 'rate-limited'),
  isListOf(hasFields({ madeBySdId: isKey, fromPublish: isFlag, bundle: isB64(BUNDLE_MAX_CHARS) }), BUNDLES_MAX),
  hasFields({
    retained: isListOf(
      hasFields({ hkId: isId(), makers: isListOf(isId(), LISTING_MAX), ackedByYou: isFlag }),
      LISTING_MAX,
    ),
    evicted: isOptional(isListOf(hasFields({ hkId: isId(), makerSdId: isId(43) }), LISTING_MAX)),
  }),
]

export function isRingStep(step: unknown): step is RingStep {
  if (!isRecord(step)) return false
  return step.begin === true || ('answer' in step && RING_ANSWERS.some((test) => test(step.answer)))
}

export const mine = (userId: unknown): string => binding.mine(userId)

export const mySession = (sessionId: unknown): string => binding.mySession(sessionId)

/** Signed out, the page may speak for any stored account: that is how its owner stops a thief's reset. */
export function anyOrMine(userId: unknown): string {
  if (!isId()(userId)) throw new Error(NOT_THIS_LOGIN)
  return binding.userId === null ? userId : mine(userId)
}
