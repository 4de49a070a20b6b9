import { build } from 'vite'

/** Builds the page into build/page. */
export async function buildPage() {
  await build({ configFile: 'vite.config.ts', logLevel: 'warn' })
}
