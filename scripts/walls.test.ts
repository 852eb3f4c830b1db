// Who may import whom: the walls that ARCHITECTURE.md describes.
import { readdirSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { expect, test } from 'vitest'

const ROOT = join(import.meta.dirname, '..')

/** What each room may import beside itself. */
const MAY_USE: Record<string, readonly string[]> = {
  shared: [],
  runtime: [],
  bridge: ['shared/'],
  service: ['shared/'],
  main: ['shared/', 'bridge/', 'resources/'],
  src: ['shared/'],
  popout: ['shared/', 'src/ui/', 'src/design/'],
}

/** The page's ground: these know no domain. All but `prefs` are imported file by file. */
const GROUND = ['state', 'design', 'prefs', 'ui', 'gateway', 'chat']

interface Import {
  from: string
  to: string
  typeOnly: boolean
}

const IMPORT = /^(?:import|export) (type )?(?:[^'=]*? from )?'(\.[^'?]*)[^']*'|\bimport\('(\.[^']*)'\)/gm

const importsOf = (from: string): Import[] =>
  [...readFileSync(join(ROOT, from), 'utf8').matchAll(IMPORT)].map(([, type, named, lazy]) => ({
    from,
    to: posix.join(posix.dirname(from), named ?? lazy ?? ''),
    typeOnly: type !== undefined,
  }))

const imports = Object.keys(MAY_USE)
  .flatMap((room) => readdirSync(join(ROOT, room), { recursive: true, encoding: 'utf8' }).map((f) => `${room}/${f}`))
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|\/test-|\/testing\//.test(file))
  .flatMap(importsOf)

const roomOf = (file: string) => file.split('/')[0] ?? ''
const domainOf = (file: string) => /^src\/([^/]+)\//.exec(file)?.[1]
const betweenDomains = imports.filter(
  ({ from, to }) => domainOf(from) && domainOf(to) && domainOf(from) !== domainOf(to),
)
const told = (list: Import[]) => list.map(({ from, to }) => `${from} → ${to}`)

test('a room imports only the rooms it may use, and the page only the types of the bridge', () => {
  const allowed = ({ from, to, typeOnly }: Import) =>
    roomOf(from) === roomOf(to) ||
    MAY_USE[roomOf(from)]?.some((room) => to.startsWith(room)) ||
    (roomOf(from) === 'src' && roomOf(to) === 'bridge' && typeOnly)
  expect(imports.length).toBeGreaterThan(0)
  expect(told(imports.filter((one) => !allowed(one)))).toEqual([])
})

test('the ground knows no domain, and no domain knows the root', () => {
  const isGround = (file: string) => GROUND.includes(domainOf(file) ?? '')
  const upward = ({ from, to }: Import) => domainOf(to) === 'app' || (isGround(from) && !isGround(to))
  expect(told(betweenDomains.filter(upward))).toEqual([])
})

test('a domain is entered by its index', () => {
  const isOpen = (file: string) => /^src\/(state|design|gateway|chat)\/|^src\/(ui\/)?[^/]+\/index\.ts$/.test(file)
  expect(told(betweenDomains.filter(({ to }) => !isOpen(to)))).toEqual([])
})

test('no domains need each other in a circle', () => {
  const edges = betweenDomains.filter(({ typeOnly }) => !typeOnly)
  const needs = (domain: string) => new Set(edges.filter((e) => domainOf(e.from) === domain).map((e) => domainOf(e.to)))
  const sound = new Set<string>()
  const visit = (domain: string, way: string[]) => {
    expect(way, [...way, domain].join(' → ')).not.toContain(domain)
    if (sound.has(domain)) return
    for (const next of needs(domain)) if (next) visit(next, [...way, domain])
    sound.add(domain)
  }
  visit('app', [])
})
