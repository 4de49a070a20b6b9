// The manager beside simulated hosts, to look around without an agent: npm run demo
import { demoCatalogues } from '../simulator/demoCatalogues'
import { demoServerList } from '../simulator/demoServerList'
import { OutsideServices } from '../simulator/outside'
import { memoryKeyring } from '../simulator/services/keyring'
import { createUserData } from '../simulator/userData'
import { startDemoHosts } from '../simulator/demoHosts'
import { hasDisplay } from '../src/main/shell/browser'
import { StartFailure } from '../src/main/shell/startFailure'
import { startManager } from '../src/main/start'
import { ensureBrowser } from './browser'
import { buildWhatChanged } from './build'

// Checked first, before anything is installed, built or started.
if (!hasDisplay())
  throw new StartFailure('There is no display here to open windows on. Run the demo in a desktop session.')
// Called for its effect: the path it returns is not needed here, but without a browser the demo
// ends before the build.
ensureBrowser()
buildWhatChanged()

const outside = await new OutsideServices().start()
Object.assign(outside.replies, demoCatalogues())
const hosts = await startDemoHosts()
// Needs the running hosts, so it can be set only now, but still before the manager starts.
outside.findDayzServer = demoServerList(hosts)
/**
 * The position in the list becomes the `hierarchy`: 0 for the first host, 1 for the second.
 */
const userData = await createUserData(
  hosts.map(({ name, agent }, hierarchy) => ({
    name,
    displayName: name,
    url: agent.url,
    ...agent.credentials,
    hierarchy,
    autoConnect: true,
  })),
)
console.log('Opening Velmora Manager beside three simulated hosts. Nothing here touches your own agents.')
const manager = await startManager({
  userDataDir: userData.path,
  pageDir: 'build/page',
  secrets: memoryKeyring(),
  addresses: outside.hostAddresses(),
  globals: { outsideAddressOverrides: outside.pageAddresses() },
})
// Stops the manager instead of ending the process at once, so that the user data below is still
// removed.
process.on('SIGINT', () => void manager.stop())
process.on('SIGTERM', () => void manager.stop())
await manager.ended
await userData.remove()
// The simulated hosts and services are not stopped one by one; they end with the process.
process.exit()
