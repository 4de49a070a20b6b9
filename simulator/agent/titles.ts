import type { TitleActions, TitleFeatures, TitleStatus } from '@/core/protocol/titles'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'

interface Title extends TitleStatus {
  title: string
}

/** The games that the agent offers, and which of them lie in its repository. */
export class Titles {
  offered = [
    { title: 'dayz_pc', branches: ['public', 'experimental'] },
    { title: 'rust_pc', branches: ['public', 'aux01'] },
    { title: 'arma_reforger_pc', branches: ['public'] },
    { title: 'squad', branches: ['public'] },
    { title: 'pzomboid', branches: ['public', 'unstable'] },
    { title: 'palworld', branches: ['public'] },
    { title: 'valheim', branches: ['public', 'public-test'] },
  ]
  /** By install id: "dayz_pc", or with another branch "dayz_pc|experimental". */
  readonly installed: Title[] = [installedTitle('dayz_pc'), installedTitle('rust_pc')]
  /** What a game can do, where it differs from most. */
  readonly features: Record<string, TitleFeatures> = {
    dayz_pc: { RConType: 'battleye_rcon', optional_features: ['queue_grace_dz', 'storage_wipe'] },
    rust_pc: { RConType: 'web_rcon', optional_features: ['storage_wipe'] },
    pzomboid: { optional_features: ['projectZomboidModReconcile'] },
  }
  /** An update check is under way. */
  isReconciling = false

  constructor(private agent: SimulatedAgent) {}

  /** As the catalogue behind the agent tells it. */
  catalogue() {
    return this.offered.map(({ title, branches }) => ({
      ...{ title, type: 'steam', version: '1.0' },
      steam: { branches, build_id: 15_291_704 },
    }))
  }

  supported() {
    return this.offered.flatMap(({ title, branches }) =>
      branches.map(branch => (branch === 'public' ? title : `${title}|${branch}`)),
    )
  }

  find(installId: string): Title {
    const title = this.installed.find(installed => installed.title === installId)
    if (!title) throw new Refusal('unknown-title', `"${installId}" is not installed`)
    return title
  }

  /** The game is downloaded, or brought up to date. */
  async download(installId: string) {
    let title = this.installed.find(installed => installed.title === installId)
    if (title?.downloading) return
    if (!title) this.installed.push((title = { ...installedTitle(installId), downloaded: false }))
    title.downloading = true
    const isComplete = await this.agent.downloads.run('title', installId)
    title.downloading = false
    title.downloaded ||= isComplete
  }
}

function installedTitle(title: string): Title {
  return { title, downloaded: true, downloading: false, locked: false, version: '15291704' }
}

export const titleActions: ActionsOf<TitleActions> = {
  list_supported_titles: (_, { agent }) => ({ parameters: { titles: agent.titles.supported() } }),

  titles_status: (_, { agent }) => ({ titles: agent.titles.installed }),

  title_features: ({ title }, { agent }) => ({
    parameters: {
      features: {
        ...{ A2S: true, Query: true, RCon: true, RConMessaging: true, RConKick: true },
        ...{ InteractiveProcess: false, ServerStreamingType: 0, optional_features: [] },
        ...agent.titles.features[title],
      },
    },
  }),

  request_title_manifest({ title, branch }, { agent }) {
    if (!agent.titles.offered.some(offered => offered.title === title))
      throw new Refusal('unknown-title', `This agent doesn't offer "${title}"`)
    void agent.titles.download(!branch || branch === 'public' ? title : `${title}|${branch}`)
  },

  request_titles() {},

  async title_rebuild({ title }, { agent }) {
    const installed = agent.titles.find(title)
    installed.locked = true
    await agent.work()
    installed.locked = false
  },

  title_remove({ title }, { agent }) {
    const installed = agent.titles.find(title)
    if (agent.servers.some(server => server.record.title === title))
      throw new Refusal('title-error', 'A server still uses this title')
    agent.titles.installed.splice(agent.titles.installed.indexOf(installed), 1)
  },
}
