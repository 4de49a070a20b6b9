import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'

/** The host process: one file for Node.js; packages with native parts stay outside of it. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  publicDir: false,
  ssr: { noExternal: true, external: ['@napi-rs/keyring', '@primno/dpapi'] },
  build: {
    ssr: 'src/main/run.ts',
    outDir: 'build/host',
    emptyOutDir: true,
    license: { fileName: 'licences.md' },
    target: 'node20',
    rolldownOptions: { output: { entryFileNames: 'start.mjs', chunkFileNames: '[name].mjs' } },
  },
})
