import { createRequire } from 'node:module'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { buildDefines } from './scripts/build-settings.mjs'

const FIRST_FRAME = 'first-frame'

/** Nothing is painted before this small script has run. Named in the document, it would be merged into the large one. */
const firstFrame: Plugin = {
  name: FIRST_FRAME,
  transformIndexHtml(html, { bundle = {}, path }) {
    const script = Object.values(bundle).find(({ name }) => name === FIRST_FRAME)
    if (path !== '/index.html' || !script) return html
    return html.replace('<script', `<script type="module" blocking="render" src="./${script.fileName}"></script>$&`)
  },
}

/** The markdown parser's browser build decodes "&amp;" with an element, and a worker has no document. */
const entitiesWithoutDocument: Plugin = {
  name: 'entities-without-document',
  enforce: 'pre',
  resolveId: (id) => (id === 'decode-named-character-reference' ? createRequire(import.meta.url).resolve(id) : null),
}

export default defineConfig({
  base: './',
  plugins: [react(), firstFrame],
  worker: { plugins: () => [entitiesWithoutDocument] },
  define: buildDefines(),
  server: { host: '127.0.0.1' },
  build: {
    target: 'chrome140',
    outDir: `${process.env.PALVORIN_OUT ?? 'out'}/page`,
    emptyOutDir: false, // scripts/bundles.mjs empties it, and keeps the emoji pictures
    chunkSizeWarningLimit: 1000, // it is read from the disk, not over a network
    modulePreload: { polyfill: false },
    rolldownOptions: {
      input: { index: 'index.html', [FIRST_FRAME]: 'src/first-frame.ts', popout: 'popout/popout.html' },
      onLog(level, log, report) {
        // A lazy screen that is also imported plainly would land in the first chunk.
        if (log.code === 'INEFFECTIVE_DYNAMIC_IMPORT') throw new Error(log.message)
        report(level, log)
      },
    },
  },
})
