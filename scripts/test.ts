// Everything that must hold before a change is good: npm test
// Only the tests in some files or folders, without types and lint: npm test src/core/power
import { spawnSync } from 'node:child_process'
import { parseCLI, startVitest } from 'vitest/node'
import { ensureBrowser } from './browser'
import { buildWhatChanged } from './build'

const named = process.argv.slice(2)
if (named.length) {
  const { filter, options } = parseCLI(['vitest', 'run', ...named])
  const vitest = await startVitest('test', filter, options)
  await vitest.close()
  process.exit() // with the code that Vitest has set
}

let passed = 0
let failed = 0

async function step(name: string, run: () => unknown): Promise<boolean> {
  console.log(`\n── ${name}`)
  try {
    await run()
    return true
  } catch (cause) {
    console.error(cause instanceof Error ? cause.message : cause)
    failed++
    return false
  }
}

async function runTests(project: string) {
  const vitest = await startVitest('test', [], { run: true, watch: false, project })
  for (const module of vitest.state.getTestModules()) {
    const states = [...module.children.allTests()].map(test => test.result().state)
    const failures = states.filter(state => state === 'failed').length
    passed += states.filter(state => state === 'passed').length
    // A file that can't even be loaded has no tests to fail.
    failed += failures || Number(module.state() === 'failed')
  }
  failed += vitest.state.getUnhandledErrors().length
  await vitest.close()
}

await step('Types, lint and format', () => {
  const check = spawnSync('npm', ['run', '--silent', 'check'], {
    stdio: 'inherit',
    shell: process.platform === 'win32', // npm is a .cmd file there
  })
  if (check.status !== 0) throw new Error('The check found faults.')
})
await step('Rules', () => runTests('rules'))

const isReady =
  (await step('Build', buildWhatChanged)) &&
  (await step('Browser', () => console.log(`Using ${ensureBrowser()}`)))
if (isReady) await step('Journeys', () => runTests('journeys'))

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed === 0 ? 0 : 1)
