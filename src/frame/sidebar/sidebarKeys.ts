import type { InjectionKey, Ref } from 'vue'
import type { ConsoleLine } from '../widgets/consoleLine'

/** What every screen may know of the sidebar and the agent's console that belongs to it. */
export const sidebarRefKey = 'sidebarRef' as unknown as InjectionKey<
  Readonly<Ref<{ stdoutBuffer?: readonly ConsoleLine[] } | null>>
>
export const sidebarOpenKey = 'sidebarOpen' as unknown as InjectionKey<Ref<boolean>>
export const toggleSidebarKey = 'toggleSidebar' as unknown as InjectionKey<() => void>
export const agentStdoutConsoleOpenKey = 'agentStdoutConsoleOpen' as unknown as InjectionKey<Ref<boolean>>
