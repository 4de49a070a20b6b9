/*
 * Models which games an agent offers and which it has installed, and plays their updates.
 * `offered` holds the newest build of each game, while `installed` holds the state by install id,
 * so the branches of a game are separate entries that share one newest build. `release` raises
 * that build, `update` decides whether a download is due, and `download` writes the new version
 * once it is complete. The handlers below read this state or change it for a request.
 */
import { titleInstallId } from '@/core/titles/branches'
import { TITLE_CATALOG } from '@/core/titles/titleCatalog'
import type { TitleActions, TitleFeatures, TitleStatus } from '@/core/protocol/titles'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import type { SimulatedServer } from './server'

interface Title extends TitleStatus {
  title: string
}

/**
 * A game without an entry here gets just the `public` branch.
 */
const branches: Partial<Record<string, string[]>> = {
  dayz_pc: ['public', 'experimental'],
  rust_pc: ['public', 'aux01'],
  pzomboid: ['public', 'unstable'],
  valheim: ['public', 'public-test'],
}

/** The games that the agent offers, and which of them lie in its repository. */
export class Titles {
  /**
   * Built anew for each instance, so a `release` on one agent leaves the builds of the others
   * alone.
   */
  offered = Object.keys(TITLE_CATALOG).map(title => ({
    title,
    branches: branches[title] ?? ['public'],
    /** The newest build. */
    build: 15_291_704,
  }))
  /** By install id: "dayz_pc", or with another branch "dayz_pc|experimental". */
  readonly installed: Title[] = [installedTitle('dayz_pc'), installedTitle('rust_pc')]
  /** What a game can do, where it differs from most. */
  readonly features: Record<string, TitleFeatures> = {
    dayz_pc: {
      RConType: 'battleye_rcon',
      optional_features: ['queue_grace_dz', 'storage_wipe', 'configHotReload'],
    },
    rust_pc: { RConType: 'web_rcon', optional_features: ['storage_wipe'] },
    pzomboid: { optional_features: ['projectZomboidModReconcile'] },
  }
  /** Updates begin some time after they were accepted, and nothing shows until then. */
  beginsLate = false
  /** An update check is under way. */
  isReconciling = false

  constructor(private agent: SimulatedAgent) {}

  /** As the catalogue behind the agent tells it. */
  catalogue() {
    return this.offered.map(({ title, branches, build }) => ({
      title,
      type: 'steam',
      version: '1.0',
      steam: { branches, build_id: build },
    }))
  }

  supported() {
    // The public branch has no suffix: the two branches of valheim become "valheim" and
    // "valheim|public-test".
    return this.offered.flatMap(({ title, branches }) =>
      branches.map(branch => (branch === 'public' ? title : `${title}|${branch}`)),
    )
  }

  find(installId: string): Title {
    const title = this.installed.find(installed => installed.title === installId)
    if (!title) throw new Refusal('unknown-title', `"${installId}" is not installed`)
    return title
  }

  private offer(installId: string) {
    // Cuts the branch off, so "dayz_pc|experimental" leads to the offer of "dayz_pc".
    const [name] = installId.split('|')
    const offered = this.offered.find(({ title }) => title === name)
    if (!offered) throw new Refusal('unknown-title', `This agent doesn't offer "${name}"`)
    return offered
  }

  /** The host has had it for long. */
  install(installId: string) {
    if (!this.installed.some(({ title }) => title === installId))
      this.installed.push(installedTitle(installId))
  }

  /** The makers of a game bring out a newer build. */
  release(title: string) {
    // The installed versions stay as they are, which is how the next `update` notices the
    // difference.
    this.offer(title).build++
  }

  /** Looks for the newest build; what is missing or out of date is downloaded from then on. */
  async update(installId: string) {
    // Refuses an unknown game before anything changes. The build is read once, so a `release`
    // during the wait below doesn't alter what this update brings.
    const { build } = this.offer(installId)
    const title = this.installed.find(installed => installed.title === installId)
    // A request during a running download changes nothing.
    if (title?.downloading) return
    // Returns at once and leaves the download to `agent.later`. Neither the lock nor the version
    // check below happens on this path.
    if (this.beginsLate) return void this.agent.later(2_000, () => void this.download(installId, build))
    // A title that is present is locked while the check runs. If its version equals the newest
    // build, the update ends there; otherwise it goes on to the download, as for a missing title.
    if (title?.downloaded) {
      title.locked = true
      await this.agent.work()
      title.locked = false
      if (title.version === String(build)) return
    }
    // Not awaited, so the caller continues while the download runs; `downloading` shows its
    // progress from then on.
    void this.download(installId, build)
  }

  private async download(installId: string, build: number) {
    // Looked up anew, because on the delayed path the list may have changed since `update` ran.
    let title = this.installed.find(installed => installed.title === installId)
    // A missing title joins the list at the start, marked as not downloaded, so that its status
    // can be seen during the download.
    if (!title) this.installed.push((title = { ...installedTitle(installId), downloaded: false }))
    title.downloading = true
    const isComplete = await this.agent.downloads.run('title', installId)
    title.downloading = false
    // A download that doesn't complete leaves both fields alone: a new title stays missing, and an
    // old one keeps its former version.
    if (isComplete) Object.assign(title, { downloaded: true, version: String(build) })
  }
}

function installedTitle(title: string): Title {
  return { title, downloaded: true, downloading: false, locked: false, version: '15291704' }
}

export const titleActions: ActionsOf<TitleActions> = {
  list_supported_titles: (_, { agent }) => ({ parameters: { titles: agent.titles.supported() } }),

  titles_status: (_, { agent }) => ({ titles: agent.titles.installed }),

  // Starts from common values and lets the entry of the title win. For "dayz_pc" that adds
  // `RConType` and replaces the empty list of optional features with its three; a title without an
  // entry keeps the common values.
  title_features: ({ title }, { agent }) => ({
    parameters: {
      features: {
        A2S: true,
        Query: true,
        RCon: true,
        RConMessaging: true,
        RConKick: true,
        InteractiveProcess: false,
        ServerStreamingType: 0,
        optional_features: [],
        ...agent.titles.features[title],
      },
    },
  }),

  // The returned promise covers the check in `update`, not the download that may follow.
  request_title_manifest: ({ title, branch }, { agent }) =>
    agent.titles.update(titleInstallId(title, branch)),

  request_titles() {},

  async title_rebuild({ title }, { agent }) {
    const installed = agent.titles.find(title)
    installed.locked = true
    await agent.work()
    installed.locked = false
  },

  title_remove({ title }, { agent }) {
    const installed = agent.titles.find(title)
    // Brings a server's title and branch into the form of an install id, so only servers on the
    // same branch stand in the way of a removal.
    const installIdOf = ({ record }: SimulatedServer) => titleInstallId(record.title ?? '', record.branch)
    if (agent.servers.some(server => installIdOf(server) === title))
      throw new Refusal('title-error', 'A server still uses this title')
    agent.titles.installed.splice(agent.titles.installed.indexOf(installed), 1)
  },
}
