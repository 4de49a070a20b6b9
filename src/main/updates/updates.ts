import type { AdHocUpdateCheckReply, UpdateEvent } from '@/bridge/channels'
import type { Addresses } from '../outside/addresses'
import { downloadFile, isNewer, readRelease, type Feed, type Release } from './feed'
import type { Installation } from './installation'

/** Systems that have a folder of their own in the feed. */
const SYSTEMS_WITH_FEED = ['win32', 'linux']

export interface UpdatesContext {
  /** Of the running manager. */
  version: string
  /** Missing in development builds, which can't update themselves. */
  installation?: Installation
  addresses: Pick<Addresses, 'originOf'>
  /** Follows the operating region. */
  updateHost(): string
  send(event: UpdateEvent): void
  /** Shows a desktop notification. */
  announce(text: string): void
  /** Ends this manager and starts the one that was installed. */
  restart(): void
  platform?: NodeJS.Platform
}

/** Finds, downloads and installs new versions, each step only when the page asks for it. */
export function createUpdates(context: UpdatesContext) {
  const { version, installation, send, platform = process.platform } = context
  const life = new AbortController()
  let currentUpdateHost = ''
  let feed: Feed | undefined
  let offered: { release: Release; feed: Feed } | undefined
  /** Name of the package that waits for its installation. */
  let downloaded: string | undefined

  function configureUpdateFeed(updateHost: string) {
    currentUpdateHost = updateHost
    if (!SYSTEMS_WITH_FEED.includes(platform)) return
    const address = `${context.addresses.originOf(updateHost)}/manager/latest/${platform}`
    feed = { address, userAgent: `com.torvex.velmora.manager.${platform} ${version}` }
    console.log('[AutoUpdater] Feed URL configured:', address)
  }

  /** Runs once at a time; whoever waits for the outcome gets the failure too. */
  function single<T>(task: () => Promise<T>): () => Promise<T> {
    let running: Promise<T> | undefined
    return () =>
      (running ??= task()
        .catch((cause: Error) => {
          console.warn('[AutoUpdater]', cause.message)
          throw cause
        })
        .finally(() => (running = undefined)))
  }

  /** What the operator has asked for tells the page of its failure too. */
  const reporting = (task: () => Promise<void>) =>
    single(() =>
      task().catch((cause: Error) => {
        send({ event: 'error', error: { message: cause.message } })
        throw cause
      }),
    )

  // It is done again every hour, and a machine may have no network for a while.
  const check = single(async () => {
    if (context.updateHost() !== currentUpdateHost) configureUpdateFeed(context.updateHost())
    console.log('[AutoUpdater] Checking for update via:', currentUpdateHost)
    send({ event: 'querying' })
    if (!feed) throw new Error('There is no update feed for this system')

    const release = await readRelease(feed, life.signal)
    const isUpdateAvailable = isNewer(release.version, version)
    offered = isUpdateAvailable ? { release, feed } : undefined
    if (!isUpdateAvailable) console.log(`[AutoUpdater] No update available (current: ${version})`)
    send({ event: isUpdateAvailable ? 'available' : 'none-available', update: release })
    return { release, isUpdateAvailable }
  })

  const download = reporting(async () => {
    if (!installation) throw new Error('Only the packaged manager can update itself')
    if (!offered) throw new Error('No newer version was found yet')
    const { release, feed } = offered
    const archive = release.files.find(file => file.name.endsWith(`-${process.arch}.zip`))
    if (!archive) throw new Error(`Version ${release.version} does not exist for this kind of computer`)

    const report = (percent: number) => send({ event: 'progress', progress: { percent } })
    downloaded = await installation.add(release.version, () =>
      downloadFile(feed, archive, report, life.signal),
    )
    send({ event: 'downloaded', update: release })
    context.announce(`Version ${release.version} is ready to be installed.`)
  })

  const install = reporting(async () => {
    if (!installation || !downloaded) throw new Error('No update has been downloaded yet')
    await installation.activate(downloaded)
    context.restart()
  })

  const told = () => {} // the failure was logged, and the page has heard of what concerns it

  return {
    answers: {
      'updater:check-adhoc': (): Promise<AdHocUpdateCheckReply> | AdHocUpdateCheckReply =>
        [...SYSTEMS_WITH_FEED, 'darwin'].includes(platform)
          ? check().then(
              ({ release, isUpdateAvailable }) => ({
                ok: true,
                currentVersion: version,
                isUpdateAvailable,
                availableVersion: release.version,
              }),
              (cause: Error) => ({ ok: false, error: cause.message }),
            )
          : {
              ok: false,
              skipped: true,
              reason: `No generic update feed configured for platform: ${platform}`,
            },
      check_for_update: () => void (installation && check().catch(told)),
      download_update: () => void download().catch(told),
      install_update: () => void install().catch(told),
    },
    /** Ends what still runs. */
    close: () => life.abort(),
  }
}
