// The page in a plain browser, without the host process: npm run web [-- port]
import { startGateway } from '../simulator/gateway'
import { buildWhatChanged } from './build'

buildWhatChanged()
const gateway = await startGateway('build/page', Number(process.argv[2] ?? 8080))
console.log(`Open ${gateway.url} in a browser. Ctrl+C ends it.`)
process.on('SIGINT', () => process.exit())
