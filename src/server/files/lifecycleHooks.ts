/** Scripts that an agent runs at events of a server's life. They lie in the folder "lifecycle_hooks" of the server. */

export const HOOK_FOLDER = 'lifecycle_hooks'

export const hooks = {
  'pre-start': {
    isBlocking: true,
    moment: 'before each game server start',
    description: 'Executed before each game server start (blocking - server waits for completion)',
  },
  started: {
    isBlocking: false,
    moment: 'after the game server process has been started',
    description: 'Executed after the game server process has been started (non-blocking)',
  },
  stopped: {
    isBlocking: true,
    moment: 'after the game server process has exited',
    description: 'Executed after the game server process has exited (blocking)',
  },
  crashed: {
    isBlocking: true,
    moment: 'after the game server process has exited and a crash was detected',
    description: 'Executed after the game server process has exited and a crash was detected (blocking)',
  },
}
export type Hook = keyof typeof hooks

export const scriptTypes = {
  bat: 'Batch Script (.bat) - Windows',
  ps1: 'PowerShell Script (.ps1) - Windows',
  py: 'Python Script (.py) - Cross-platform',
  sh: 'Bash Script (.sh) - Linux',
}
export type ScriptType = keyof typeof scriptTypes

/** The first script of a hook has no index. */
export const hookFileName = (hook: Hook, type: ScriptType, index?: number) =>
  `lifecycle.${hook}${index ? `-${index}` : ''}.${type}`

const variables = [
  'TX_SERVER_ROOT - Absolute path to server root directory',
  'TX_SERVER_ID - Custom server identifier',
  'TX_TITLE - Title code of the game server',
  'TX_GAME_PORT - Game port',
  'TX_QUERY_PORT - Query port (if supported by title)',
  'TX_RCON_PORT - RCon port (if supported by title)',
  'TX_GAME_HOST - Custom interface allocation as configured',
]
const ownVariables: Record<Hook, string[]> = {
  'pre-start': [],
  started: ['TX_SERVER_PID - PID of the game server'],
  stopped: ['TX_RUNTIME - Timestamp of when the game server process was started'],
  crashed: ['TX_RUNTIME - Timestamp of when the game server process was started'],
}

const examples = [
  ['Server Root', 'TX_SERVER_ROOT'],
  ['Server ID', 'TX_SERVER_ID'],
  ['Game Title', 'TX_TITLE'],
] as const

/** A script that works as it stands and says what it may use. */
export function generateLifecycleHookTemplate(hook: Hook, type: ScriptType): string {
  const { isBlocking, moment } = hooks[hook]
  const header = `Torvex Velmora Lifecycle Hook - ${hook} (${isBlocking ? 'BLOCKING' : 'NON-BLOCKING'})`
  const about = [
    `This script executes ${moment}`,
    '',
    'Available Environment Variables:',
    ...variables,
    ...ownVariables[hook],
  ]
  return scripts[type](header, about).join('\n')
}

const scripts: Record<ScriptType, (header: string, about: string[]) => string[]> = {
  bat: (header, about) => [
    '@echo off',
    ...commented('REM', [header, ...about]),
    '',
    'REM Example: Echo server information',
    ...examples.map(([label, variable]) => `echo ${label}: %${variable}%`),
    ...ending('REM', 'exit /b 0'),
  ],
  ps1: (header, about) => [
    ...commented('#', [header, ...about]),
    '',
    '# Example: Display server information',
    ...examples.map(([label, variable]) => `Write-Host "${label}: $env:${variable}"`),
    ...ending('#', 'exit 0'),
  ],
  py: (header, about) => [
    '#!/usr/bin/env python3',
    '"""',
    header,
    ...about,
    '"""',
    '',
    'import os',
    'import sys',
    '',
    '',
    'def main():',
    '    # Example: Print server information',
    ...examples.map(
      ([label, variable]) => `    print(f"${label}: {os.environ.get('${variable}', 'Not set')}")`,
    ),
    '',
    '    # Add your custom logic here',
    '',
    '    # Exit with success code',
    '    return 0',
    '',
    '',
    'if __name__ == "__main__":',
    '    sys.exit(main())',
    '',
  ],
  sh: (header, about) => [
    '#!/bin/bash',
    ...commented('#', [header, ...about]),
    '',
    '# Example: Echo server information',
    ...examples.map(([label, variable]) => `echo "${label}: \${${variable}}"`),
    ...ending('#', 'exit 0'),
  ],
}

const commented = (mark: string, lines: string[]) => lines.map(line => (line ? `${mark} ${line}` : ''))

const ending = (mark: string, exit: string) => [
  '',
  `${mark} Add your custom logic here`,
  '',
  `${mark} Exit with success code`,
  exit,
  '',
]
