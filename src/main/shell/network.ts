import type { Protocol } from 'devtools-protocol'
import type { Detours } from './detours'
import type { DevTools } from './devtools'
import { readPageFile } from './pageFile'
import type { SavedFiles } from './savedFiles'

interface NetworkOptions {
  /** Where the page lives. Without a development server nothing listens there: the shell answers itself. */
  origin: string
  pageDir: string
  isDevServer: boolean
  contentSecurityPolicy: string
  /** Holds a document back until its window is ready for it. */
  windowReady(frameId: string, url: string): Promise<void>
  detours: Detours
  savedFiles: SavedFiles
}

type PausedRequest = Protocol.Fetch.RequestPausedEvent
type Headers = Protocol.Fetch.HeaderEntry[]

/**
 * Sees the requests of all windows: answers the page's own, refuses documents from anywhere else, and lets the
 * page read what other origins reply to its requests, whatever they allow.
 */
export async function controlNetwork(devtools: DevTools, options: NetworkOptions) {
  const { origin, detours } = options
  const isOwn = (url: string) => url.startsWith(`${origin}/`)
  const policy = { name: 'content-security-policy', value: options.contentSecurityPolicy }

  function grants(request: Protocol.Network.Request, more: Headers): Headers {
    // After a redirect to another origin the browser asks in the name of "null".
    const asking = header(request, 'origin') ?? origin
    return [
      { name: 'access-control-allow-origin', value: asking },
      { name: 'access-control-allow-credentials', value: 'true' },
      ...more,
    ]
  }

  async function answerRequest({ requestId, request, resourceType, frameId }: PausedRequest) {
    if (resourceType === 'Document') {
      // "Aborted" leaves the page as it is; any other reason would show an error page in its place.
      if (!isOwn(request.url))
        return devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      const savedFrom = options.savedFiles.lead(request.url)
      if (savedFrom) return devtools.send('Fetch.continueRequest', { requestId, url: savedFrom })
      await options.windowReady(frameId, request.url)
    }
    if (isOwn(request.url) && !options.isDevServer) {
      const file = await readPageFile(options.pageDir, new URL(request.url).pathname)
      if (!file) return devtools.send('Fetch.fulfillRequest', { requestId, responseCode: 404 })
      return devtools.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: [{ name: 'content-type', value: file.type }, policy],
        body: file.content.toString('base64'),
      })
    }
    const wantedMethod = header(request, 'access-control-request-method')
    if (request.method === 'OPTIONS' && wantedMethod) {
      return devtools.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 204,
        responseHeaders: grants(request, [
          { name: 'access-control-allow-methods', value: wantedMethod },
          {
            name: 'access-control-allow-headers',
            value: header(request, 'access-control-request-headers') ?? '',
          },
        ]),
      })
    }
    const url = await detours.lead(request.url, request.method)
    return devtools.send('Fetch.continueRequest', { requestId, url: url === request.url ? undefined : url })
  }

  async function passResponse(paused: PausedRequest) {
    const { requestId, request, resourceType, responseStatusCode, responseStatusText } = paused
    const received = paused.responseHeaders ?? []
    let responseHeaders = received
    if (resourceType === 'Document') {
      responseHeaders = [...received.filter(({ name }) => name.toLowerCase() !== policy.name), policy]
    } else if (!isOwn(request.url)) {
      const kept = received.filter(({ name }) => !name.toLowerCase().startsWith('access-control-'))
      const names = [...new Set(kept.map(({ name }) => name))].join(', ')
      responseHeaders = [
        ...kept,
        ...grants(request, [{ name: 'access-control-expose-headers', value: names }]),
      ]
    }
    return devtools.send('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responsePhrase: responseStatusText || undefined,
      responseHeaders,
    })
  }

  devtools.on('Fetch.requestPaused', paused => {
    let handled: Promise<unknown>
    if (paused.responseStatusCode !== undefined) handled = passResponse(paused)
    else if (paused.responseErrorReason) {
      detours.forget(paused.request.url)
      handled = devtools.send('Fetch.continueRequest', { requestId: paused.requestId })
    } else handled = answerRequest(paused)
    handled
      .catch(() => devtools.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' }))
      .catch(() => {}) // the page gave the request up meanwhile
  })

  await devtools.send('Fetch.enable', {
    patterns: [
      ...(options.isDevServer ? [] : [{ urlPattern: `${origin}/*` }]),
      { urlPattern: '*', resourceType: 'Document', requestStage: 'Request' },
      ...(options.isDevServer
        ? [{ urlPattern: `${origin}/*`, resourceType: 'Document', requestStage: 'Response' } as const]
        : []),
      { urlPattern: '*', resourceType: 'XHR', requestStage: 'Request' },
      { urlPattern: '*', resourceType: 'XHR', requestStage: 'Response' },
    ],
  })
}

function header(request: Protocol.Network.Request, wanted: string): string | undefined {
  return Object.entries(request.headers).find(([name]) => name.toLowerCase() === wanted)?.[1]
}
