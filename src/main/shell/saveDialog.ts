import { basename } from 'node:path'
import type { DevTools, DevToolsSession } from './devtools'

/**
 * The browser opens the system's save dialog only for downloads. So the page "downloads" a single byte under the
 * suggested name; what the host then writes to the chosen path replaces it.
 */
export async function chooseSavePath(
  devtools: DevTools,
  page: DevToolsSession,
  suggestedName: string,
): Promise<string | null> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `URL.createObjectURL(new Blob([' ']))`,
  })
  const address = result.value as string

  return new Promise((resolve, reject) => {
    let download: string | undefined
    const stopListening = [
      devtools.on('Browser.downloadWillBegin', ({ url, guid }) => {
        if (url === address) download = guid
      }),
      devtools.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
        if (guid !== download || state === 'inProgress') return
        finish()
        if (state === 'canceled') resolve(null)
        else if (filePath) resolve(filePath)
        else reject(new Error('This browser is too old to save files: it tells no path.'))
      }),
    ]
    void devtools.closed.then(() => resolve(null))

    function finish() {
      for (const stop of stopListening) stop()
      page.send('Runtime.evaluate', { expression: `URL.revokeObjectURL('${address}')` }).catch(() => {})
    }

    const link = JSON.stringify({ href: address, download: basename(suggestedName) })
    page
      .send('Runtime.evaluate', {
        expression: `Object.assign(document.createElement('a'), ${link}).click()`,
        userGesture: true, // without one, the second download asks for permission
      })
      .catch(cause => {
        finish()
        reject(cause)
      })
  })
}
