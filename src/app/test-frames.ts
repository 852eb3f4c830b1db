// Frames that are as odd as their readers allow, and damaged ones. The readers themselves say what they allow: a test
// replaces their module by `withValues` of it, and every reader that is made from then on has its values.
import fc from 'fast-check'
import type * as Readers from '../../shared/frames/readers.ts'

type Reader = Readers.Reader<unknown>
type Values = fc.Arbitrary<unknown>
type Frame = Record<string, unknown> & { type: string }

/** Of what a test may have on its screen, and of something that nobody has. */
const IDS = ['me', 'ann', 'bob', 'firm', 'general', 'crew', 'm1', 'nobody']
const TEXTS = [
  '',
  ' ',
  '\u202e<b>&',
  '👩‍🚀',
  'x'.repeat(5000),
  '# a\n```\n|',
  'https://a.example/%',
  '2026-03-09',
  ...IDS,
]
const NUMBERS = [0, 1, 0.5, -1, 480, 1440, 1_767_225_600_000, Number.MAX_SAFE_INTEGER, Number.MIN_SAFE_INTEGER]
const HOURS = [{ startMinute: 540, minutes: 480 }]

const RECORDS = [
  { kind: 'home' },
  { kind: 'office', officeId: 'nobody' },
  { kind: 'away', place: 'Ur', zone: 'No/Where' },
  { kind: 'once', dayKey: '2026-03-09' },
  { kind: 'dm', userId: 'ann' },
  { kind: 'group', groupId: 'nobody' },
]

/** For readers that aren't made of others. */
const ANYTHING = [...TEXTS, ...NUMBERS, ...RECORDS, '2026', true, false, null, {}, [], HOURS, Array(7).fill(HOURS)]

/** No reader expects them. The last one would change the prototype of a record that is copied key by key. */
const DAMAGE = [undefined, null, -1, 1e300, 'constructor', [[]], { type: {} }, JSON.parse('{"__proto__":{"id":"ann"}}')]

const valuesByReader = new WeakMap<Reader, Values>()

function valuesOf(read: Reader): Values {
  const sound = ANYTHING.filter((value) => typeof read(value) !== 'symbol')
  return valuesByReader.get(read) ?? fc.constantFrom(...(sound.length > 0 ? sound : [null]))
}

const recordOf = (fields: Record<string, Reader>): Values =>
  fc.record(Object.fromEntries(Object.entries(fields).map(([name, read]) => [name, valuesOf(read)])))

const listOf = (read: Reader): Values => fc.array(valuesOf(read), { maxLength: 3 })
const maybe = (read: Reader): Values => fc.option(valuesOf(read), { nil: undefined })

export function withValues(real: typeof Readers): typeof Readers {
  /** The same maker, whose readers have these values. */
  function noting<Make extends (...args: never[]) => unknown>(make: Make, values: (...args: never[]) => Values): Make {
    const noted = (...args: never[]) => {
      const read = make(...args)
      valuesByReader.set(read as Reader, values(...args))
      return read
    }
    return noted as Make
  }
  valuesByReader.set(real.text, fc.constantFrom(...TEXTS))
  valuesByReader.set(real.id, fc.constantFrom(...IDS))
  return {
    ...real,
    oneOf: noting(real.oneOf, (...words) => fc.constantFrom(...words)),
    orElse: noting(real.orElse, maybe),
    optional: noting(real.optional, maybe),
    nullable: noting(real.nullable, (read: Reader) => fc.option(valuesOf(read))),
    listOf: noting(real.listOf, listOf),
    uniqueListOf: noting(real.uniqueListOf, listOf),
    byId: noting(real.byId, (read: Reader) => fc.dictionary(fc.constantFrom(...IDS), valuesOf(read), { maxKeys: 3 })),
    recordOf: noting(real.recordOf, recordOf),
  }
}

/** For each type of the table some sound frames, each followed by a damaged copy. A seed always gives the same ones. */
export function oddFrames(table: Readers.FrameTable, perType: number, seed: number): Frame[][] {
  const damage = fc.sample(fc.constantFrom(...DAMAGE), { numRuns: 100, seed })
  return Object.entries(table).map(([type, fields], row) =>
    fc.sample(recordOf(fields), { numRuns: perType, seed }).flatMap((values, at) => {
      const frame = { ...(values as object), type }
      const names = Object.keys(fields)
      const name = names[(seed + at) % names.length] ?? 'type'
      return [frame, { ...frame, [name]: damage[(row + at) % damage.length], type }]
    }),
  )
}
