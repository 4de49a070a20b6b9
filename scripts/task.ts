// Carries out one of the project's tasks. What whoever started it can mend is said without a stack trace.
import { StartFailure } from '../src/main/shell/startFailure'

// One that runs in the background goes on when its terminal is closed.
for (const log of [process.stdout, process.stderr]) log.on('error', () => {})

const [task] = process.argv.splice(2, 1)
try {
  await import(`./${task}.ts`)
} catch (cause) {
  console.error(explain(cause))
  process.exit(1)
}

function explain(cause: unknown) {
  if (cause instanceof StartFailure) return cause.message
  const { code, port } = cause as { code?: string; port?: number }
  if (code !== 'EADDRINUSE') return cause
  return `Another program uses port ${port}. Choose one: npm run ${task} -- ${port! + 1}`
}
