import { realpathSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, normalize } from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { buildDefines } from './scripts/build-settings.mjs'
import { bundledLicences } from './scripts/licences.mjs'

const FIRST_FRAME = 'first-frame'
const SMALL_WINDOWS = 'small-windows'

/** Nothing is painted before this small script has run. Named in the document, it would be merged into the large one. */
const firstFrame: Plugin = {
  name: FIRST_FRAME,
  transformIndexHtml(html, { bundle = {}, path }) {
    const script = Object.values(bundle).find(({ name }) => name === FIRST_FRAME)
    if (path !== '/index.html' || !script) return html
    return html.replace('<script', `<script type="module" blocking="render" src="./${script.fileName}"></script>$&`)
  },
}

/** They stand over other programs or show secret codes, and load nothing of the page but what both use. */
const smallWindows: Plugin = {
  name: SMALL_WINDOWS,
  generateBundle(_, bundle) {
    const popout = Object.values(bundle).find((file) => file.type === 'chunk' && file.isEntry && file.name === 'popout')
    const others = popout?.type === 'chunk' ? popout.imports.filter((file) => !file.includes(SMALL_WINDOWS)) : []
    if (others.length > 0)
      this.error(`The small windows load ${others}: add what they share to the chunk ${SMALL_WINDOWS}`)
  },
}

/** The markdown parser's browser build decodes "&amp;" with an element, and a worker has no document. */
const entitiesWithoutDocument: Plugin = {
  name: 'entities-without-document',
  enforce: 'pre',
  resolveId: (id) => (id === 'decode-named-character-reference' ? createRequire(import.meta.url).resolve(id) : null),
}

/** Throws for a file that was renamed, since its chunk would quietly fall apart into many small ones. */
function isOneOf(files: readonly string[]): (id: string) => boolean {
  const paths = files.map((file) => realpathSync(join(import.meta.dirname, 'src', file)))
  return (id) => paths.includes(normalize(id))
}

/**
 * By itself the bundler makes a file of every piece that two screens share, down to single icons, and each file is a
 * request to the main process. A chunk takes the modules that match, and what they import; the first match holds.
 */
const CHUNKS = [
  { name: FIRST_FRAME, test: /src[\\/]first-frame\.ts$/ },
  // What the page shares with the small windows; `smallWindows` finds what is missing here.
  { name: SMALL_WINDOWS, test: /(panes[\\/]qr|controls[\\/]press-guard|shared[\\/](popout|code-windows))\.ts$/ },
  { name: 'icons', test: /lucide-react/ },
  // All that runs at the start except `main.tsx`, which other chunks must not run by loading this one.
  {
    name: 'start',
    tags: ['$initial' as const],
    test: /^(?!.*(src[\\/]main\.tsx|popout[\\/]|\.html))/,
    includeDependenciesRecursively: false,
  },
  // Mounted with the sign-in form and with the home, before the home's other screens have loaded.
  {
    name: 'secret-notices',
    test: isOneOf(['screens/secret/nudges/SecretNudges.tsx', 'screens/secret/signed-out/SignedOutResets.tsx']),
  },
  // What the home preloads.
  {
    name: 'home',
    test: isOneOf([
      'screens/chats/dm/DmThreadHost.tsx',
      'screens/chats/group/GroupThreadHost.tsx',
      'screens/community/channel/CommunityMainHost.tsx',
      'screens/community/sidebar/CommunitySidebarHost.tsx',
      'screens/settings/SettingsHost.tsx',
      'screens/settings/panes/general/GeneralSettingsSection.tsx',
    ]),
  },
  { name: 'call', test: isOneOf(['domains/calls/session/engine.ts', 'screens/call/CallScreen.tsx']) },
  // Of the rest, what several screens share is one chunk for each room.
  {
    name: (id: string) => /src[\\/](?:domains|widgets|screens)[\\/]([\w-]+)/.exec(id)?.[1] ?? null,
    debugName: 'rooms',
    minShareCount: 2,
  },
]

export default defineConfig({
  base: './',
  plugins: [react(), firstFrame, smallWindows, bundledLicences],
  worker: { plugins: () => [entitiesWithoutDocument] },
  define: buildDefines(),
  server: { host: '127.0.0.1' },
  build: {
    target: 'chrome140',
    outDir: `${process.env.PALVORIN_OUT || 'out'}/page`,
    emptyOutDir: false, // scripts/bundles.mjs empties it, and keeps the emoji pictures
    chunkSizeWarningLimit: 1000, // it is read from the disk, not over a network
    modulePreload: { polyfill: false },
    rolldownOptions: {
      input: { index: 'index.html', [FIRST_FRAME]: 'src/first-frame.ts', popout: 'popout/popout.html' },
      output: { codeSplitting: { groups: CHUNKS } },
      onLog(level, log, report) {
        // A lazy screen that is also imported plainly would land in the first chunk.
        if (log.code === 'INEFFECTIVE_DYNAMIC_IMPORT') throw new Error(log.message)
        report(level, log)
      },
    },
  },
})
