// A simulated agent to add to a manager that is already running: npm run simulator [-- port]
import { startAgent } from '../simulator/agent/agent'
import { chosenPort } from './port'

const agent = await startAgent({
  port: chosenPort(8090),
  figuresEveryMs: 2_000,
  pace: { startingMs: 4_000, stoppingMs: 2_000, restartPauseMs: 3_000, workMs: 3_000 },
})
agent.addServer({ id: 'chernarus', name: 'Chernarus, public', state: 'server.running' })
agent.addServer({ id: 'rust-weekly', title: 'rust_pc', name: 'Rust, weekly wipe' })

const { username, password } = agent.credentials
console.log(`The simulated agent answers at ${agent.url}\nUser: ${username}\nPassword: ${password}`)
process.on('SIGINT', () => process.exit())
