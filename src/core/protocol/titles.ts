import type { NoParameters } from './envelope'

/** The title's id, and for another branch than the public one "|" and the branch: "dayz_pc|beta". */
export type InstallId = string

export interface TitleStatus {
  title?: InstallId
  downloaded?: boolean
  downloading?: boolean
  locked?: boolean
  /** The build that is installed. */
  version?: string | number
}

/** A title in the catalogue behind the agent. What its `type` names holds branches and build. */
export interface OfferedTitle {
  title?: string
  type?: string
  version?: string
  steam?: { branches?: string[]; build_id?: number | string }
  [type: string]: unknown
}

export interface TitleFeatures {
  A2S?: boolean
  Query?: boolean
  RCon?: boolean
  RConMessaging?: boolean
  RConKick?: boolean
  RConType?: string
  InteractiveProcess?: boolean
  /** 2 streams text, 3 streams images. */
  ServerStreamingType?: number
  optional_features?: string[]
}

export interface TitleActions {
  list_supported_titles: { send: NoParameters; reply: { parameters?: { titles?: InstallId[] } } }
  titles_status: { send: NoParameters; reply: { titles?: TitleStatus[] } }
  title_features: { send: { title: string }; reply: { parameters?: { features?: TitleFeatures } } }
  /** Starts a download, or looks for an update. */
  request_title_manifest: { send: { title: string; branch: string }; reply: unknown }
  /** Renews the agent's list of titles. */
  request_titles: { send: NoParameters; reply: unknown }
  title_rebuild: { send: { title: InstallId }; reply: unknown }
  title_remove: { send: { title: InstallId }; reply: unknown }
}
