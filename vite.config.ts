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

export default defineConfig({
  base: './',
  plugins: [react(), firstFrame],
  define: buildDefines(),
  server: { host: '127.0.0.1' },
  build: {
    target: 'chrome140',
    outDir: `${process.env.PALVORIN_OUT ?? 'out'}/page`,
    emptyOutDir: true,
    chunkSizeWarningLimit: 1000, // it is read from the disk, not over a network
    modulePreload: { polyfill: false },
    rolldownOptions: {
      input: { index: 'index.html', [FIRST_FRAME]: 'src/first-frame.ts', popout: 'popout/popout.html' },
    },
  },
})
