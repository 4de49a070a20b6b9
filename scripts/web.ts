// The page in a plain browser, without the host process: npm run web [-- port]
import { startGateway } from '../src/gateway/gateway'
import { buildWhatChanged } from './build'
import { chosenPort } from './port'

buildWhatChanged()
const gateway = await startGateway('build/page', chosenPort(8080))
console.log(
  `Open ${gateway.url} in a browser. Ctrl+C ends it.\n` +
    'The page takes no local addresses: enter "agent.localhost" for an agent on this computer.',
)
process.on('SIGINT', () => process.exit())
