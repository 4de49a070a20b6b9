// The page in a plain browser, without the host process: npm run web [-- port]
import { join } from 'node:path'
import { startGateway } from '../src/gateway/gateway'
import { readAgentAuthority } from '../src/main/agents/agentAuthority'
import { findDataFolder, openDataFolder } from '../src/main/files/dataFolder'
import { buildWhatChanged } from './build'
import { chosenPort } from './port'

buildWhatChanged()
const dataFolder = findDataFolder(process.env)
await openDataFolder(dataFolder)
const gateway = await startGateway({
  pageDir: 'build/page',
  port: chosenPort(8080),
  agentAuthority: readAgentAuthority(process.env),
  // Not the manager's own, which drops the keys of agents that it hasn't saved.
  knownKeys: join(dataFolder, 'gateway-agent-keys.json'),
})
console.log(
  `Open ${gateway.url} in a browser. Ctrl+C ends it.\n` +
    'The browser keeps your agents for exactly this address and port.\n' +
    'The page takes no local addresses: enter "agent.localhost" for an agent on this computer.',
)
process.on('SIGINT', () => process.exit())
