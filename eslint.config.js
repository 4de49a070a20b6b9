import { posix, relative, sep } from 'node:path'
import { fileURLToPath, URL } from 'node:url'
import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

const features = ['agents', 'server', 'deploy', 'dashboards', 'admin', 'webhooks', 'viewers']

/** The rooms of src/ and what each may import besides itself: imports run downwards only. */
const mayUse = {
  'main/shell': [],
  main: ['main/shell', 'bridge'],
  bridge: [],
  gateway: [],
  core: ['bridge', 'languages'],
  frame: ['core', 'bridge', 'languages'],
  ...Object.fromEntries(features.map(feature => [feature, ['frame', 'core', 'bridge', 'languages']])),
}

/** They join the floors on purpose. */
const joints = ['core/start/App.vue', 'core/start/start.ts', 'core/router/routes.ts']

const source = fileURLToPath(new URL('src', import.meta.url))
const roomOf = path =>
  path.startsWith('main/shell/') ? 'main/shell' : path.split('/')[0].replace(/\.\w+$/, '')

const importDirection = {
  create({ filename, report }) {
    const file = relative(source, filename).replaceAll(sep, '/')
    const room = roomOf(file)
    if (!mayUse[room] || joints.includes(file)) return {}

    function check({ source: imported }) {
      const name = imported?.value
      if (typeof name !== 'string' || !/^(@|\.\.?)\//.test(name)) return
      const path = name.startsWith('@/') ? name.slice(2) : posix.join(posix.dirname(file), name)
      const target = roomOf(path)
      if (target === room || target === '..' || mayUse[room].includes(target)) return
      const areFeatures = features.includes(room) && features.includes(target)
      if (areFeatures && /^\w+(\/index(\.ts)?)?$/.test(path)) return
      const message = areFeatures
        ? `${room}/ takes from ${target}/ only what its index.ts offers.`
        : `${room}/ must not know ${target}/.`
      report({ node: imported, message })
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
      if (!source?.value.endsWith('.vue')) return
      report({ node: source, message: 'Offer components by defineAsyncComponent(() => import(…)).' })
    }
    return { ImportDeclaration: check, ExportNamedDeclaration: check, ExportAllDeclaration: check }
  },
}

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
