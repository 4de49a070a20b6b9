/*
 * Offers permission checks and title lookups as component methods and declares them to TypeScript
 * for use in templates. A permission method first settles the server, by handing its argument and
 * the injected scope to `serverInScope`, and then asks the imported function of the same name.
 * Where no enclosing view provides a scope, the injected value is null.
 */
import type { ComponentOptions } from 'vue'
import {
  hasAnyPermission,
  hasPermission,
  hasPermissions,
  serverInScope,
  type ServerPermissionScope,
} from '../access/permissions'
import { mapTitleIcon, mapTitleModEcosystem, mapTitleName } from '../titles/titles'

/**
 * Types `this` in the methods below; the field must be named as in `inject`.
 */
interface InServerView {
  _serverPermissionScope: ServerPermissionScope | null
}

/** What every template may ask: permissions, by default for the server of the enclosing view, and titles. */
export const globalMixin: ComponentOptions = {
  inject: { _serverPermissionScope: { from: 'serverPermissionScope', default: null } },
  methods: {
    hasPermission(this: InServerView, key: string, server?: string, agent?: string) {
      // The bare name is the imported function, not this method, so nothing calls itself.
      return hasPermission(key, serverInScope(server, this._serverPermissionScope), agent)
    },
    hasPermissions(this: InServerView, keys: string[], server?: string, agent?: string) {
      return hasPermissions(keys, serverInScope(server, this._serverPermissionScope), agent)
    },
    hasAnyPermission(this: InServerView, keys: string[], server?: string, agent?: string) {
      return hasAnyPermission(keys, serverInScope(server, this._serverPermissionScope), agent)
    },
    mapTitleName,
    mapTitleIcon,
    mapTitleModEcosystem,
  },
}

/**
 * Mere typing: a method added to the mixin has to be declared here too before templates can use it
 * with type checks.
 */
declare module 'vue' {
  interface ComponentCustomProperties {
    hasPermission(key: string, server?: string, agent?: string): boolean
    hasPermissions(keys: string[], server?: string, agent?: string): boolean
    hasAnyPermission(keys: string[], server?: string, agent?: string): boolean
    mapTitleName: typeof mapTitleName
    mapTitleIcon: typeof mapTitleIcon
    mapTitleModEcosystem: typeof mapTitleModEcosystem
  }
}
