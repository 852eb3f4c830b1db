import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { buildDefines } from './scripts/build-settings.mjs'

/** Nothing is painted before the page's script has applied the person's theme. Vite drops the attribute from sources. */
const themeBeforePaint: Plugin = {
  name: 'theme-before-paint',
  transformIndexHtml: (html) => html.replace('<script type="module"', '$& blocking="render"'),
}

export default defineConfig({
  base: './',
  plugins: [react(), themeBeforePaint],
  define: buildDefines(),
  server: { host: '127.0.0.1' },
  build: {
    target: 'chrome140',
    outDir: `${process.env.PALVORIN_OUT ?? 'out'}/page`,
    emptyOutDir: true,
    modulePreload: { polyfill: false },
    rolldownOptions: { input: { index: 'index.html', popout: 'popout/popout.html' } },
  },
})
