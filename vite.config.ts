import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig, type Plugin } from 'vite'

/** What only some screens need belongs into a chunk of its own: `defineAsyncComponent` or `await import`. */
const FIRST_SCREEN_LIMIT_KB = 150

/** Fails the build when the code that stands between the start and the first screen grows too large. */
const limitFirstScreen: Plugin = {
  name: 'limit-first-screen',
  apply: ({ build }, { command }) => command === 'build' && !build?.rolldownOptions?.input, // not for the gallery
  generateBundle(_options, bundle) {
    const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
    const isFirst = ({ isEntry, facadeModuleId }: (typeof chunks)[number]) =>
      isEntry || !!facadeModuleId?.endsWith('/agents/list/AgentDashboard.vue')
    const needed = new Set(chunks.filter(isFirst))
    for (const { imports } of needed)
      for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)

    const sizeKb = [...needed].reduce((sum, { code }) => sum + gzipSync(code).length, 0) / 1024
    if (sizeKb <= FIRST_SCREEN_LIMIT_KB) return
    const names = [...needed].map(({ fileName }) => fileName).join(', ')
    this.error(`The first screen needs ${Math.round(sizeKb)} KB of ${FIRST_SCREEN_LIMIT_KB}: ${names}`)
  },
}

/** The page: one build that serves the desktop and browser mode alike. */
export default defineConfig({
  plugins: [vue(), tailwindcss(), limitFirstScreen],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  base: './',
  build: {
    outDir: process.env.VITE_GATEWAY ? 'build/page-for-gateway' : 'build/page',
    emptyOutDir: true,
    license: { fileName: 'licences.md' },
    target: 'chrome120',
    chunkSizeWarningLimit: 4_500, // the code editor
  },
})
