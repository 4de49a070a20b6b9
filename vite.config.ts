import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'

/** The page: one build that serves the desktop and browser mode alike. */
export default defineConfig({
  plugins: [vue(), tailwindcss()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  base: './',
  build: {
    outDir: 'build/page',
    emptyOutDir: true,
    license: { fileName: 'licences.md' },
    target: 'chrome120',
    chunkSizeWarningLimit: 2_500,
  },
})
