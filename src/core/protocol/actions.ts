import type { AgentUpkeepActions } from './agentUpkeep'
import type { ApplicationActions, ApplicationMessages } from './applications'
import type { BackupActions } from './backups'
import type { DownloadActions, DownloadMessages } from './downloads'
import type { FileActions } from './files'
import type { FirewallActions } from './firewall'
import type { GameConfigActions } from './gameConfig'
import type { HostActions, HostMessages } from './host'
import type { ModActions, ModMessages } from './mods'
import type { ServerConsoleActions } from './serverConsole'
import type { ServerFigureActions } from './serverFigures'
import type { ServerActions, ServerMessages } from './servers'
import type { ServerUpkeepActions } from './serverUpkeep'
import type { SessionActions } from './session'
import type { SteamActions } from './steam'
import type { TaskActions } from './tasks'
import type { TitleActions } from './titles'
import type { UserActions } from './users'
import type { WebhookActions } from './webhooks'

/** Every action that agents understand: what is sent, and what a good answer carries. */
export interface AgentActions
  extends
    AgentUpkeepActions,
    ApplicationActions,
    BackupActions,
    DownloadActions,
    FileActions,
    FirewallActions,
    GameConfigActions,
    HostActions,
    ModActions,
    ServerConsoleActions,
    ServerFigureActions,
    ServerActions,
    ServerUpkeepActions,
    SessionActions,
    SteamActions,
    TaskActions,
    TitleActions,
    UserActions,
    WebhookActions {}

/** What agents send of their own accord, by the message's `action`. */
export interface AgentMessages
  extends ApplicationMessages, DownloadMessages, HostMessages, ModMessages, ServerMessages {}
