/** `npm start`: sees to a browser, builds what changed and opens the manager. */
import { hasDisplay } from '../src/main/shell/browser'
import { StartFailure } from '../src/main/shell/startFailure'
import { ensureBrowser } from './browser'
import { buildWhatChanged } from './build'

if (!hasDisplay()) {
  throw new StartFailure(
    'There is no display here to open windows on. Start the manager in a desktop session or through "ssh -X", ' +
      'or run "npm run web" and open it in a browser.',
  )
}
ensureBrowser()
buildWhatChanged()
console.log('Opening Velmora Manager…')
await import(new URL('../build/host/start.mjs', import.meta.url).href)
