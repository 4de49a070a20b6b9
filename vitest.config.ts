import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

export default defineConfig({
  test: {
    silent: 'passed-only', // what a test prints matters when it fails
    projects: [
      {
        plugins: [vue()],
        resolve: { alias },
        test: {
          name: 'rules',
          include: ['src/**/*.test.ts', 'simulator/**/*.test.ts', 'scripts/**/*.test.ts'],
          testTimeout: 20_000, // a busy machine takes seconds to hash a PIN or to read a long text
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'journeys',
          include: ['journeys/**/*.test.ts'],
          globalSetup: ['journeys/harness/setup.ts'],
          testTimeout: 120_000, // some go through two managers, and a machine can be slow
          retry: 1, // a machine that stalls for a moment is no fault of the manager
          hookTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
          maxWorkers: 4,
          sequence: { groupOrder: 1 }, // after the rules, which may use more workers
        },
      },
    ],
  },
})
