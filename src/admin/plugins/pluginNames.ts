/*
 * Recognizes the maker's plug-ins by comparing normalized names with a fixed list.
 */
import type { AgentPlugin } from '@/core/protocol/agentUpkeep'

export const STEAM_DOWNLOADER_CDN_KEY = 'steamdownloader'
const OFFICIAL = [STEAM_DOWNLOADER_CDN_KEY, 'stravik-plugin'] as const
export type OfficialPlugin = (typeof OFFICIAL)[number]

/**
 * Blanks and case go before the ending does, so " SteamDownloader.EXE " becomes "steamdownloader".
 * A null name becomes empty and matches no plug-in.
 */
const normalizePluginName = (name: unknown) =>
  String(name ?? '')
    .trim()
    .toLowerCase()
    .replace(/\.exe$/, '')

/** The name by which the agent fetches a plug-in of the maker; none for others. */
export const officialPluginDownloadKey = (name: unknown) =>
  OFFICIAL.find(official => official === normalizePluginName(name))

export const isSteamDownloaderPlugin = (name: unknown) =>
  normalizePluginName(name) === STEAM_DOWNLOADER_CDN_KEY

export const findSteamDownloaderPlugin = (plugins: readonly AgentPlugin[] = []) =>
  plugins.find(({ name }) => isSteamDownloaderPlugin(name))
