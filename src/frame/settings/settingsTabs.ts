import type { Component } from 'vue'
import { ArrowLeftRight, Flag, HatGlasses, LogIn, Palette, Server, Shield } from '@lucide/vue'
import type { TextKey } from '@/core/texts/keys'
import AppearanceTab from './AppearanceTab.vue'
import FeatureFlagsTab from './FeatureFlagsTab.vue'
import ImportExportTab from './ImportExportTab.vue'
import PrivacyTab from './PrivacyTab.vue'
import SecurityTab from './SecurityTab.vue'
import ServerManagementTab from './ServerManagementTab.vue'
import TorvexLoginTab from './TorvexLoginTab.vue'

interface SettingsTab {
  icon: Component
  title: TextKey
  screen: Component
  /** The tab edits the group of settings that it is named after, and can restore its defaults. */
  canReset?: boolean
}

const tabs = {
  appearance: { icon: Palette, title: 'settings.appearance.title', screen: AppearanceTab, canReset: true },
  serverManagement: {
    icon: Server,
    title: 'settings.server_management.title',
    screen: ServerManagementTab,
    canReset: true,
  },
  security: { icon: Shield, title: 'settings.security.title', screen: SecurityTab, canReset: true },
  privacy: { icon: HatGlasses, title: 'settings.privacy.title', screen: PrivacyTab, canReset: true },
  importExport: { icon: ArrowLeftRight, title: 'settings.import_export.title', screen: ImportExportTab },
  featureFlags: { icon: Flag, title: 'settings.feature_flags.title', screen: FeatureFlagsTab },
  torvexLogin: { icon: LogIn, title: 'settings.torvex_login.title', screen: TorvexLoginTab },
} satisfies Record<string, SettingsTab>

export type SettingsTabId = keyof typeof tabs
export const settingsTabs: Readonly<Record<SettingsTabId, SettingsTab>> = tabs
