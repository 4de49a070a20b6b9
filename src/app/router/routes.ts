/*
 * Maps each address of the app to a screen that is loaded when first opened. Most agent screens
 * come from `agentScreen`, which passes the label as a prop and puts a guard into `meta`;
 * `resolveRouteMetaGuard` runs that guard in the router's resolve phase, after the global
 * `beforeEach` guards. Old addresses redirect to the agent's settings, and an unknown address
 * leads to the agent list.
 */
import type { RouteLocationNormalized, RouteParamsGeneric, RouteRecordRaw } from 'vue-router'
import PageNotFound from './PageNotFound.vue'
import { leadToFirstPage, requireKnownAgent } from './guards'

declare module 'vue-router' {
  interface RouteMeta {
    /** The screen stands alone, without the sidebar. */
    hideLayout?: boolean
    /**
     * Any argument passed to `next` ends the walk through the matched records and becomes the
     * answer, so a guard that agrees has to call `next()` with none.
     */
    beforeResolve?: RouteGuard
  }
}

/** Calls `next` without arguments to go on, with a target or false to end the navigation. */
export type RouteGuard = (
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
  next: (result?: unknown) => void,
) => void

/**
 * A parameter that is missing becomes an empty string, so screens can rely on getting a string.
 */
const parameter = (route: { params: RouteParamsGeneric }, name: string) => String(route.params[name] ?? '')

/** A screen of one agent; it gets the agent's label. */
const agentScreen = (
  path: string,
  name: string,
  component: RouteRecordRaw['component'],
  beforeResolve = requireKnownAgent,
) =>
  ({
    path: `/agent/:label${path}`,
    name,
    component,
    // Only the label goes in as a prop. Other parameters of the path, such as `ecosystem` and
    // `title` of the mods screen, have to be read from the route.
    props: (route: RouteLocationNormalized) => ({ label: parameter(route, 'label') }),
    meta: { beforeResolve },
  }) as RouteRecordRaw

/** Addresses of earlier versions that are tabs of the agent's settings now. */
const movedToSettings = (path: string, name: string): RouteRecordRaw => ({
  path,
  name,
  // Only the label is carried over: `/agent/host1/settings/firewall` opens `agent_settings` for
  // `host1`, without naming a tab.
  redirect: to => ({ name: 'agent_settings', params: { label: parameter(to, 'label') } }),
})

/**
 * The global guards compare the names `default`, `region_setup` and `agent_update`, so renaming
 * one of these means changing the guards too. `agent_servers` spreads an `agentScreen` and then
 * overrides its path, which would otherwise be the same `/agent/:label` that `agent_view` has.
 */
export const routes: RouteRecordRaw[] = [
  { path: '/', name: 'default', component: () => import('@/agents/list/AgentDashboard.vue') },
  {
    path: '/setup/region',
    name: 'region_setup',
    component: () => import('@/agents/regionSetup/RegionSetup.vue'),
    meta: { hideLayout: true },
  },
  {
    path: '/home',
    name: 'application_home',
    component: () => import('@/frame/home/ApplicationHome.vue'),
  },
  {
    path: '/settings',
    name: 'application_settings',
    component: () => import('@/frame/settings/ApplicationSettings.vue'),
  },
  {
    path: '/control-center',
    name: 'control_center',
    component: () => import('@/dashboards/ControlCenter.vue'),
  },
  {
    path: '/agents/register',
    name: 'agents_register',
    component: () => import('@/agents/registration/AgentRegistration.vue'),
  },
  {
    path: '/agents/:label/update',
    name: 'agent_update',
    // Has no `beforeResolve`, and `agentReadyGuard` passes over it by name, so the form opens
    // without waiting for the agent to be ready.
    component: () => import('@/agents/registration/AgentUpdate.vue'),
    props: true,
  },
  movedToSettings('/agents/:label/debug/steam', 'agent_steam'),
  {
    ...agentScreen('', 'agent_servers', () => import('@/dashboards/ServerDashboard.vue')),
    path: '/agents/:label/dashboard',
  },
  agentScreen('', 'agent_view', () => import('@/agents/dashboard/Dashboard.vue'), leadToFirstPage),
  agentScreen('/webhooks', 'agent_webhooks', () => import('@/webhooks/WebHooks.vue')),
  agentScreen('/titles', 'agent_titles', () => import('@/deploy/titles/Titles.vue')),
  agentScreen('/mods/:ecosystem/:title', 'agent_mods', () => import('@/deploy/titles/mods/Mods.vue')),
  agentScreen('/users', 'agent_users', () => import('@/admin/users/RBAC.vue')),
  agentScreen('/applications', 'agent_applications', () => import('@/deploy/applications/Applications.vue')),
  {
    path: '/agent/:label/applications/:instanceId',
    name: 'agent_application_instance',
    component: () => import('@/deploy/applications/ApplicationInstance.vue'),
    props: true,
    meta: { beforeResolve: requireKnownAgent },
  },
  agentScreen('/settings', 'agent_settings', () => import('@/admin/settings/AgentSettings.vue')),
  movedToSettings('/agent/:label/settings/backup-targets', 'agent_settings_backup_targets'),
  movedToSettings('/agent/:label/settings/steam', 'agent_settings_steam'),
  movedToSettings('/agent/:label/settings/user-spaces', 'agent_settings_user_spaces'),
  movedToSettings('/agent/:label/settings/firewall', 'agent_settings_firewall'),
  movedToSettings('/agent/:label/settings/tasks', 'agent_settings_tasks'),
  agentScreen('/server/deploy', 'agent_server_deploy', () => import('@/deploy/ServerDeploy.vue')),
  {
    path: '/agent/:label/server/:id',
    name: 'agent_server_view',
    component: () => import('@/server/view/ServerView.vue'),
    // The component's props have other names than the parameters: `/agent/host1/server/7` gives
    // `agent: 'host1'` and `server: '7'`, the latter as a string.
    props: route => ({ agent: parameter(route, 'label'), server: parameter(route, 'id') }),
    meta: { beforeResolve: requireKnownAgent },
  },
  { path: '/:pathMatch(.*)*', component: PageNotFound, beforeEnter: () => ({ name: 'default' }) },
]
