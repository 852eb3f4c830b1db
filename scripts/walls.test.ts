// Who may import whom: the walls that ARCHITECTURE.md describes.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { expect, test } from 'vitest'

const ROOT = join(import.meta.dirname, '..')

/** What each top-level folder may import beside itself. */
const MAY_USE: Record<string, readonly string[]> = {
  shared: [],
  native: [],
  runtime: ['native/contract.ts'],
  bridge: ['shared/'],
  service: ['shared/'],
  main: ['shared/', 'bridge/', 'native/contract.ts'],
  src: ['shared/'],
  popout: ['shared/', 'src/ground/ui/', 'src/ground/design/'],
}

/** The page's rooms, lowest first. A room imports only rooms that stand before it, types included. */
const FLOORS = {
  ground: 'state design prefs gateway ui chat',
  domains: `update diagnostics behavior keybinds appearance logins search friends dms groups communities conversations
    markup drafts commands long-text media secret ai session account time calendar notifications navigation calls`,
  widgets: 'emoji people attachments composer context-menu forwarding messages events calls thread settings-frame',
  screens: 'time calendar community-settings settings secret friends search rail chats call community sign-in',
}

/**
 * A room's index is its rank: 'ground/state' is 0, and 'app' stands last, so it may import from
 * all the others. Splitting on any white space also takes the line breaks in the longer lists.
 */
const ORDER = [
  ...Object.entries(FLOORS).flatMap(([floor, rooms]) => rooms.split(/\s+/).map((room) => `${floor}/${room}`)),
  'app',
]

interface Import {
  from: string
  to: string
  typeOnly: boolean
}

/**
 * The groups are the `type` keyword, the path of a static import or export, and the path of a lazy
 * import(). Paths must start with a dot, so packages are passed over. `[^'=]` may cross line
 * breaks but stops at an equals sign, so `export const x =` can't run on into a later `from`.
 */
const IMPORT = /^(?:import|export) (type )?(?:[^'=]*? from )?'(\.[^'?]*)[^']*'|\bimport\('(\.[^']*)'\)/gm

/**
 * Paths come out relative to the project: '../dms/index.ts' in src/domains/friends/lists.ts
 * becomes src/domains/dms/index.ts.
 */
const importsIn = (from: string, source: string): Import[] =>
  [...source.matchAll(IMPORT)].map(([, type, named, lazy]) => ({
    from,
    to: posix.join(posix.dirname(from), named ?? lazy ?? ''),
    typeOnly: type !== undefined,
  }))

const files = Object.keys(MAY_USE)
  .flatMap((top) => readdirSync(join(ROOT, top), { recursive: true, encoding: 'utf8' }).map((f) => `${top}/${f}`))
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|\/test-|\/testing\//.test(file))
const imports = files.flatMap((file) => importsIn(file, readFileSync(join(ROOT, file), 'utf8')))

const topOf = (file: string) => file.split('/')[0] ?? ''
/**
 * src/domains/dms/index.ts gives 'domains/dms' and src/app/x.ts gives 'app'. Files directly in
 * src, or outside it, give undefined and so cross no rooms.
 */
const roomOf = (file: string) => /^src\/(app|[^/]+\/[^/]+)\//.exec(file)?.[1]
const crossesRooms = ({ from, to }: Import) => roomOf(from) && roomOf(to) && roomOf(from) !== roomOf(to)
/**
 * A room missing from ORDER gets -1. An import of it would then never point upward, which is why a
 * test of its own looks for such rooms.
 */
const placeOf = (file: string) => ORDER.indexOf(roomOf(file) ?? '')
const pointsUpward = (one: Import) => crossesRooms(one) && placeOf(one.to) > placeOf(one.from)
const told = (list: Import[]) => list.map(({ from, to }) => `${from} → ${to}`)

test('a top-level folder imports only those it may use, and the page only the types of the bridge', () => {
  const allowed = ({ from, to, typeOnly }: Import) =>
    topOf(from) === topOf(to) ||
    MAY_USE[topOf(from)]?.some((folder) => to.startsWith(folder)) ||
    (topOf(from) === 'src' && topOf(to) === 'bridge' && typeOnly)
  // If the pattern stopped matching, the lists of offenders would be empty and the checks would
  // pass without having looked at anything.
  expect(imports.length).toBeGreaterThan(0)
  expect(told(imports.filter((one) => !allowed(one)))).toEqual([])
})

test('every file of the page stands in a room of the order', () => {
  expect(files.filter((file) => /^src\/.*\//.test(file) && placeOf(file) < 0)).toEqual([])
})

test('a room imports only rooms that stand before it', () => {
  expect(told(imports.filter(pointsUpward))).toEqual([])
})

// One sample for each form that IMPORT has to catch: plain, type-only over several lines,
// re-export and lazy.
test.each([
  "import { useDmsApi } from '../dms/index.ts'",
  "import type {\n  DmsApi,\n} from '../dms/index.ts'",
  "export * from '../../widgets/people/index.ts'",
  "const Page = lazy(() => import('../../screens/friends/index.ts'))",
])('an import against the order is found: %s', (source) => {
  expect(importsIn('src/domains/friends/lists.ts', source).filter(pointsUpward)).toHaveLength(1)
})

test('a room is entered by its index, but for the ground rooms that have none', () => {
  // The first half opens whole rooms. The second wants an index.ts directly in the room, or for
  // ground/ui one folder deeper, as in src/ground/ui/button/index.ts.
  const isOpen = (file: string) =>
    /^src\/ground\/(state|design|gateway|chat)\/|^src\/(ground\/ui|[^/]+)\/[^/]+\/index\.ts$/.test(file)
  expect(told(imports.filter((one) => crossesRooms(one) && !isOpen(one.to)))).toEqual([])
})
