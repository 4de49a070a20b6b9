/*
 * Holds the texts and targets of the guided tours and exports them by id. Steps that merely
 * explain an element are written as short tuples, which explain turns into steps by making a
 * selector of the target's name. Steps with a picture or a button are written as objects, partly
 * spread from such a result. The contents are HTML strings. Loading the module only builds these
 * objects: navigation, logging and the write to storage sit in callbacks that wait until they are
 * called.
 */
import { logoUrl } from '@/core/theme/images'
import { router } from './router/router'
import type { TourDefinition, TourStep } from '@/core/stores/tour'

/** Screens mark the elements that tours point at. */
const marked = (name: string) => `[data-tour="${name}"]`

/**
 * Items enter the HTML as they are, which lets them contain bold labels; a literal ampersand or
 * angle bracket has to be written as an entity. Joining with an empty string keeps commas from
 * appearing between the items.
 */
const list = (...items: string[]) => `<ul>${items.map(item => `<li>${item}</li>`).join('')}</ul>`

/**
 * The labels are only for reading; the order decides. Title, target and content are all strings,
 * so the compiler doesn't notice when two of them are swapped.
 */
type Explanation = [title: string, target: string, position: TourStep['position'], content: string]
const explain = ([title, target, position, content]: Explanation): TourStep => ({
  title,
  content,
  target: marked(target),
  position,
})

/**
 * The first step has no target, so whatever shows the tour must cope with a step that is tied to
 * no element. Both steps are written out because a tuple has no place for a picture or an action.
 */
const welcome: TourDefinition = {
  id: 'welcome',
  title: 'Welcome to Velmora Manager',
  description: "Let's get you started with setting up your first agent",
  skippable: true,
  showProgress: true,
  steps: [
    {
      title: 'Welcome to Velmora Manager!',
      content:
        '<p>Velmora Manager lets you run your game servers from anywhere.</p>' +
        '<p>This tour walks you through setting up your first agent connection.</p>',
      position: 'bottom',
      media: { type: 'image', url: logoUrl, alt: 'Velmora Manager Logo' },
    },
    {
      title: 'Add Your First Agent',
      content:
        '<p>To manage servers, connect an agent first: a service on the game server host through which the manager talks to it.</p>' +
        '<p>Click "Connect Agent", or "Add Agent Now" here, to begin.</p>',
      target: marked('add-agent-button'),
      position: 'bottom',
      action: {
        text: 'Add Agent Now',
        primary: true,
        autoNext: false,
        // Only navigates and hands back the router's promise; the state of the tour is left alone.
        handler: () => router.push('/agents/register'),
      },
    },
  ],
  onStart: () => console.log('[TOUR] Welcome tour started'),
  onComplete: () => console.log('[TOUR] Welcome tour completed'),
}

/**
 * The name 'agent-form' becomes the selector [data-tour="agent-form"], so a mark that is renamed
 * on its screen must be renamed here too. The satisfies clause lets the compiler read the inner
 * arrays as tuples and check each position; without it they would be inferred as arrays of
 * strings, which explain doesn't accept.
 */
const agentSetup: TourDefinition = {
  id: 'agent-setup',
  title: 'Agent Connection Setup',
  description: 'Learn how to connect to your first agent',
  skippable: true,
  showProgress: true,
  steps: (
    [
      [
        'Agent Registration',
        'agent-form',
        'right',
        '<p>This form adds an agent connection. You need:</p>' +
          list(
            'A display name of your choice',
            'The connection details: address and port',
            'Authentication credentials, if required',
          ),
      ],
      [
        'Display Name',
        'agent-name-field',
        'bottom',
        '<p>Choose a friendly name by which you recognise the agent, such as "Main Server", "Test Environment" or "Production".</p>',
      ],
      [
        'Connection Details',
        'connection-details',
        'right',
        list(
          '<b>Host:</b> IP address or host name of the agent',
          "<b>Port:</b> the agent's communication port",
        ),
      ],
      [
        'Test Connection',
        'test-connection-button',
        'top',
        '<p>Test the connection before you save it, to make sure that the agent can be reached and answers.</p>',
      ],
    ] satisfies Explanation[]
  ).map(explain),
}

/**
 * Each step goes through explain, so none of them can carry an action or a picture. A step that
 * needs one has to be built as at the end of serverManagement.
 */
const dashboard: TourDefinition = {
  id: 'dashboard',
  title: 'Dashboard Overview',
  description: 'Explore your agent dashboard and main features',
  skippable: true,
  showProgress: true,
  steps: (
    [
      [
        'Agent Dashboard',
        'dashboard-main',
        'bottom',
        '<p>The main control centre of the connected agent: system health, servers and everything else that it offers.</p>',
      ],
      [
        'System Health',
        'system-health',
        'bottom',
        list('CPU usage and load', 'Memory consumption', 'Disk space and I/O', 'Network statistics'),
      ],
      [
        'Server Overview',
        'servers-overview',
        'top',
        list('Server status', 'Player counts', 'Resource usage', 'Quick action buttons'),
      ],
      [
        'Navigation Menu',
        'navigation-menu',
        'right',
        list(
          '<b>Dashboard:</b> system overview',
          '<b>Servers:</b> server management',
          '<b>Titles:</b> game installations',
          '<b>Mods:</b> mod management',
          '<b>Users:</b> access control and permissions',
        ),
      ],
    ] satisfies Explanation[]
  ).map(explain),
}

/**
 * The array holds finished steps instead of tuples, because the last one adds something that a
 * tuple can't express: the spread gives title, content, target and position, and the action is set
 * beside them.
 */
const serverManagement: TourDefinition = {
  id: 'server-management',
  title: 'Server Management',
  description: 'Learn how to manage your game servers',
  skippable: true,
  showProgress: true,
  steps: [
    explain([
      'Server Dashboard',
      'server-list',
      'top',
      '<p>All your game servers with their details. Start, stop, restart and configure them here.</p>',
    ]),
    explain([
      'Server Actions',
      'server-actions',
      'left',
      list(
        '<b>Start/Stop:</b> switch the server on or off',
        '<b>Restart:</b> stop it and start it again',
        '<b>Configure:</b> change its settings',
        '<b>Console:</b> read its output and send commands',
      ),
    ]),
    {
      ...explain([
        'Deploy New Server',
        'deploy-server-button',
        'bottom',
        '<p>Click "Deploy Server" to create a new game server: choose a supported game and its settings.</p>',
      ]),
      action: { text: 'Learn About Deployment', handler: () => {} },
    },
  ],
}

/**
 * The contents, including the calls to list, are evaluated once when the module loads, so a later
 * change of language doesn't alter them.
 */
const titlesManagement: TourDefinition = {
  id: 'titles-management',
  title: 'Game Titles Management',
  description: 'Install and manage game titles',
  skippable: true,
  showProgress: true,
  steps: (
    [
      [
        'Game Titles',
        'titles-list',
        'bottom',
        '<p>Install games, update them and look up their versions here. A game must be installed before you can deploy servers of it.</p>',
      ],
      [
        'Install New Title',
        'install-title-button',
        'bottom',
        '<p>Click "Install Title" to get another game. Download and installation run by themselves.</p>',
      ],
      [
        'Title Actions',
        'title-actions',
        'left',
        list(
          '<b>Update:</b> install game updates',
          '<b>Validate:</b> check the integrity of the files',
          '<b>Remove:</b> uninstall the title',
        ),
      ],
    ] satisfies Explanation[]
  ).map(explain),
}

/**
 * Its step names no target and so needs no particular screen to be open. Unlike the other tours,
 * this one has showProgress switched off.
 */
const complete: TourDefinition = {
  id: 'complete',
  title: 'Complete Application Tour',
  description: 'Full walkthrough of all application features',
  skippable: true,
  showProgress: false,
  steps: [
    {
      title: 'Starting Complete Tour',
      content:
        '<p>This tour guides you through all major features of Velmora Manager.</p>' +
        '<p>It starts with the dashboard and goes through each section.</p>',
      position: 'bottom',
      action: { text: 'Begin Tour', primary: true, handler: () => {} },
    },
  ],
  // Storage holds only strings, hence 'true' in quotes; code that reads it must compare with that
  // text. The value outlasts a reload, and no other tour here sets it.
  onComplete: () => localStorage.setItem('velmora-manager-onboarded', 'true'),
}

/**
 * Each key repeats the id of its tour, and the two must be kept equal by hand, since nothing
 * checks it. Looking up an unknown id gives undefined at run time. Readonly stops assignments to
 * the record at compile time, but doesn't protect the tours inside it.
 */
export const builtInTours: Readonly<Record<string, TourDefinition>> = {
  welcome,
  'agent-setup': agentSetup,
  dashboard,
  'server-management': serverManagement,
  'titles-management': titlesManagement,
  complete,
}
