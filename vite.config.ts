import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { buildDefines } from './scripts/build-settings.mjs'

export default defineConfig({
  base: './',
  plugins: [react()],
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
