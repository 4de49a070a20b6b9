/*
 * Builds the flat ESLint configuration, including two rules of its own that keep the rooms under
 * src/ apart. The first turns the importing file and the imported path into rooms and lets
 * importFault look the pair up in the tables below. The second looks at the index.ts files
 * directly under the folders of src/ and reports components that are offered without delay. Both
 * are registered under the plug-in name `house` and switched on by file pattern in the last
 * entries of the exported list.
 */
import { posix, relative, sep } from 'node:path'
import { fileURLToPath, URL } from 'node:url'
import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/**
 * The list feeds the imports of app, a row for each feature in mayUse, and the stricter check for
 * one feature importing another.
 */
const features = ['agents', 'server', 'deploy', 'dashboards', 'admin', 'webhooks', 'viewers']

/** The rooms of src/ and what each may import besides itself: imports run downwards only. */
const mayUse = {
  'main/shell': [],
  main: ['main/shell', 'bridge'],
  bridge: [],
  gateway: ['main', 'main/shell', 'bridge'],
  core: ['bridge', 'languages'],
  frame: ['core', 'bridge', 'languages'],
  app: ['frame', 'core', 'bridge', 'languages', ...features],
  ...Object.fromEntries(features.map(feature => [feature, ['frame', 'core', 'bridge', 'languages']])),
}

/** The tabs of a server and what they stand on. Only `view/` and `index.ts` know them all. */
const serverParts = [
  'overview',
  'events',
  'metrics',
  'files',
  'mods',
  'config',
  'settings',
  'maintenance',
  'backups',
  'troubleshooter',
  'consoles',
  'launcher',
  'statusAlert',
]
/**
 * Exceptions for one direction: overview may import from consoles, while consoles importing from
 * overview is reported.
 */
const serverPartMayUse = { overview: ['consoles'], troubleshooter: ['launcher'] }

const source = fileURLToPath(new URL('src', import.meta.url))
/**
 * Expects a path relative to src/ with forward slashes. 'server/files/List.vue' gives 'server',
 * 'app.ts' gives 'app', and a path that leaves src/ gives '..'. The nested main/shell has to be
 * asked for first, or it would count as main.
 */
const roomOf = path =>
  path.startsWith('main/shell/') ? 'main/shell' : path.split('/')[0].replace(/\.\w+$/, '')

/** What is wrong with a file importing `name`, if anything. */
function importFault(file, name) {
  const room = roomOf(file)
  const path = name.startsWith('@/') ? name.slice(2) : posix.join(posix.dirname(file), name)
  const target = roomOf(path)
  if (target === '..') return undefined // the pictures in public/, the version in package.json
  if (target !== room) {
    if (mayUse[room].includes(target)) return undefined
    const areFeatures = features.includes(room) && features.includes(target)
    if (!areFeatures) return `${room}/ must not know ${target}/.`
    // Passes 'agents', 'agents/index' and 'agents/index.ts'; a deeper path such as
    // 'agents/list/Row.vue' goes on to the message.
    if (/^\w+(\/index(\.ts)?)?$/.test(path)) return undefined
    return `${room}/ takes from ${target}/ only what its index.ts offers.`
  }
  if (name.startsWith('@/')) return `The files of ${room}/ import each other by relative path.`

  if (room !== 'server') return undefined
  // The second segment names the part. A target directly in server/, say 'server/shared.ts', gives
  // 'shared.ts', which is no part, so every tab may import it.
  const [part, targetPart] = [file, path].map(one => one.split('/')[1])
  const areParts = [...serverParts, 'view'].includes(targetPart) && part !== targetPart
  const isAllowed = part === 'view' || part === 'index.ts' || serverPartMayUse[part]?.includes(targetPart)
  if (areParts && !isAllowed) return `${part} must not know ${targetPart}/: what both need lies beside them.`
  return undefined
}

const importDirection = {
  create({ filename, report }) {
    const file = relative(source, filename).replaceAll(sep, '/')
    // Files outside the known rooms get no checks, which also means that importFault can rely on
    // mayUse[room] being there.
    if (!mayUse[roomOf(file)]) return {}

    function check({ source: imported }) {
      const name = imported?.value
      if (typeof name !== 'string' || !/^(@|\.\.?)\//.test(name)) return
      const message = importFault(file, name)
      if (message) report({ node: imported, message })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

/** What a feature offers others is loaded with the first screen that shows it, not with every screen that might. */
const onDemandOffers = {
  create({ report }) {
    const check = ({ source }) => {
      // An import() expression is not visited, so the form that the message recommends passes.
      if (!source?.value.endsWith('.vue')) return
      report({ node: source, message: 'Offer components by defineAsyncComponent(() => import(…)).' })
    }
    return { ImportDeclaration: check, ExportNamedDeclaration: check, ExportAllDeclaration: check }
  },
}

/**
 * Later entries override earlier ones: prettier has to follow the presets whose formatting rules
 * it turns off.
 */
export default ts.config(
  { ignores: ['build/', 'packages/', 'node_modules/'] },
  js.configs.recommended,
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  prettier,
  {
    files: ['**/*.{ts,vue,mjs,cjs}'],
    languageOptions: { globals: { ...globals.browser, ...globals.node } },
    rules: {
      'no-undef': 'off', // the compiler knows better
      'no-restricted-syntax': [
        'error',
        {
          selector: 'ObjectExpression > SpreadElement > ObjectExpression',
          message: 'Write its members out: the compiler finds no misspelt one in a literal that is spread.',
        },
      ],
      'no-empty-pattern': ['error', { allowObjectPatternsAsParameters: true }], // fixtures that need no other
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
    },
  },
  { files: ['**/*.vue'], languageOptions: { parserOptions: { parser: ts.parser } } },

  {
    files: ['src/**/*.{ts,vue}'],
    plugins: {
      house: { rules: { 'import-direction': importDirection, 'on-demand-offers': onDemandOffers } },
    },
    rules: { 'house/import-direction': 'error' },
  },
  { files: ['src/*/index.ts'], rules: { 'house/on-demand-offers': 'error' } },
)
