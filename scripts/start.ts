/** `npm start`: sees to a browser, builds what changed and opens the manager. */
import { hasDisplay } from '../src/main/shell/browser'
import { ensureBrowser } from './browser'
import { buildWhatChanged } from './build'

function stop(message: string): never {
  console.error(message)
  process.exit(1)
}

if (!hasDisplay()) {
  stop(
    'There is no display here to open windows on. Start the manager in a desktop session or through "ssh -X", ' +
      'or run "npm run web" and open it in a browser.',
  )
}
try {
  ensureBrowser()
  buildWhatChanged()
} catch (cause) {
  stop((cause as Error).message)
}
console.log('Opening Velmora Manager…')
await import(new URL('../build/host/start.mjs', import.meta.url).href)
