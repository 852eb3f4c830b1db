// Makes the emoji tables, pictures, animations and licence texts from the installed packages. None is committed.
import { createHash } from 'node:crypto'
import { copyFileSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT } from './commands.mjs'
import { animationOf, motionOf } from './emoji-motions.mjs'
import { aloneIn } from './folder-lock.mjs'

/** The folder beside the page in which it looks for pictures. */
export const PICTURES = 'twemoji'
/** Holds that folder, for pages that a test serves without a build. */
export const PUBLIC_ASSETS = join(ROOT, '.local/assets')

const PACK = 'node_modules/emoji-datasource-twitter'
const WORDS = 'node_modules/emojibase-data'
/** `resources/CREDITS.txt` points to their licences. No code of theirs is bundled, or `licences.mjs` would list them. */
const LICENSED = [
  '@fontsource-variable/ibm-plex-sans',
  '@fontsource-variable/jetbrains-mono',
  'twemoji-colr-font',
  'emoji-datasource-twitter',
  'emojibase-data',
  'date-holidays',
]
const SOURCES = [
  ...LICENSED.map((name) => `node_modules/${name}/package.json`),
  'scripts/assets.mjs',
  'scripts/emoji-motions.mjs',
]

const PICTURE_FOLDER = join(PUBLIC_ASSETS, PICTURES)
const ANIMATION_FOLDER = join(ROOT, 'resources/emoji-anim')
const LICENCE_FOLDER = join(ROOT, 'resources/licences')
// Each has a committed `.d.ts`, so that types can be checked before they are made.
const TABLES_FILE = join(ROOT, 'shared/emoji/tables.generated.js')
const CATALOGUE_FILE = join(ROOT, 'shared/emoji/catalogue.generated.js')

const readJson = (path) => JSON.parse(readFileSync(join(ROOT, path), 'utf8'))
const charOf = ({ unified }) => String.fromCodePoint(...unified.split('-').map((hex) => Number.parseInt(hex, 16)))
const formsOf = (row) => [row, ...Object.values(row.skin_variations ?? {})]
const pictureOf = (form) => join(ROOT, PACK, 'img/twitter/64', form.image)
const withoutSelectors = (hexcode) => hexcode.replaceAll('-FE0F', '')

/** The same rule as the page's `twemojiFilename`. */
const nameOf = ({ unified }) =>
  (unified.includes('200D') ? unified : withoutSelectors(unified)).toLowerCase().replace(/^0+/, '')

function emptyFolder(folder) {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
}

function writePictures(rows) {
  emptyFolder(PICTURE_FOLDER)
  for (const form of rows.flatMap(formsOf)) {
    // The package fills its gaps with pictures of other makers, which we may not ship.
    if (!form.has_img_twitter) throw new Error(`The emoji set has no picture of its own for ${form.unified}.`)
    copyFileSync(pictureOf(form), join(PICTURE_FOLDER, `${nameOf(form)}.png`))
  }
}

/** Returns the names that got an animation, in ascending order. */
function writeAnimations(rows) {
  emptyFolder(ANIMATION_FOLDER)
  const names = []
  for (const row of rows.filter(motionOf)) {
    for (const form of formsOf(row)) {
      const animation = animationOf(motionOf(row), readFileSync(pictureOf(form)))
      writeFileSync(join(ANIMATION_FOLDER, `${nameOf(form)}.json`), JSON.stringify(animation))
      names.push(nameOf(form))
    }
  }
  return names.sort()
}

function writeModule(file, constants) {
  const lines = Object.entries(constants).map(([name, value]) => `export const ${name} = ${JSON.stringify(value)}`)
  writeFileSync(file, ['// Made by scripts/assets.mjs.', ...lines, ''].join('\n'))
}

function writeTables(rows, animatedNames) {
  const lightFormOf = ({ skin_variations: forms }) => forms['1F3FB'] ?? forms['1F3FB-1F3FB']
  writeModule(TABLES_FILE, {
    FIRST_CODE_POINTS: [...new Set(rows.map((row) => [...charOf(row)][0]))].join(''),
    LIGHT_FORMS: rows.filter((row) => row.skin_variations).map((row) => [charOf(row), charOf(lightFormOf(row))]),
    ANIMATED_NAMES: animatedNames,
  })
}

function writeCatalogue(rows) {
  const described = new Map(readJson(`${WORDS}/en/data.json`).map((one) => [withoutSelectors(one.hexcode), one]))
  const keywordsOf = ({ unified }) => {
    const { label, tags = [] } = described.get(withoutSelectors(unified))
    return [...new Set([label, ...tags].map((word) => word.toLowerCase()))]
  }
  writeModule(CATALOGUE_FILE, {
    GENERATED_EMOJI: rows.map((row) => [charOf(row), row.category, row.short_names, keywordsOf(row)]),
  })
}

function writeLicences() {
  emptyFolder(LICENCE_FOLDER)
  for (const name of LICENSED) {
    copyFileSync(join(ROOT, 'node_modules', name, 'LICENSE'), join(LICENCE_FOLDER, `${name.split('/').at(-1)}.txt`))
  }
}

function generate() {
  const rows = readJson(`${PACK}/emoji.json`).sort((a, b) => a.sort_order - b.sort_order)
  const listed = rows.filter(({ category }) => category !== 'Component')
  writePictures(rows)
  writeTables(listed, writeAnimations(listed))
  writeCatalogue(listed)
  writeLicences()
}

/** Does the work unless the first of its outputs, a folder, has a stamp of the present sources and all are there. */
function unlessMade(outputs, work) {
  const hash = createHash('sha256')
  for (const source of SOURCES) hash.update(readFileSync(join(ROOT, source)))
  const stamp = hash.digest('hex')
  const stampFile = join(outputs[0], '.stamp')
  if ([stampFile, ...outputs].every(existsSync) && readFileSync(stampFile, 'utf8') === stamp) return

  rmSync(stampFile, { force: true })
  work()
  writeFileSync(stampFile, stamp)
}

export const ensureAssets = () =>
  aloneIn(PUBLIC_ASSETS, () =>
    unlessMade(
      [PUBLIC_ASSETS, PICTURE_FOLDER, ANIMATION_FOLDER, LICENCE_FOLDER, TABLES_FILE, CATALOGUE_FILE],
      generate,
    ),
  )

/** Copies the pictures beside a built page, once. Real files, since the installer packs that folder as it is. */
export function placePictures(pageFolder) {
  const folder = join(pageFolder, PICTURES)
  unlessMade([folder], () => {
    emptyFolder(folder)
    cpSync(PICTURE_FOLDER, folder, { recursive: true })
  })
}
