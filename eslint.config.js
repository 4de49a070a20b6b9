import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

const features = ['agents', 'server', 'deploy', 'dashboards', 'admin', 'webhooks', 'viewers']

/** Files in `folder` must not import from the rooms above them. */
function keepsOut(files, rooms, why, ignores = []) {
  const group = rooms.flatMap(room => [`@/${room}`, `@/${room}/**`, `**/../${room}/**`])
  return {
    files: files.map(folder => `${folder}/**/*.{ts,vue}`),
    ignores,
    rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message: why }] }] },
  }
}

/** A feature takes from another one only what that one's index.ts offers. */
const featureRules = features.map(feature => ({
  files: [`src/${feature}/**/*.{ts,vue}`],
  rules: {
    'no-restricted-imports': [
      'error',
      {
        patterns: [
          { group: ['@/main/**'], message: 'The page reaches the host only through the bridge.' },
          {
            group: features.filter(other => other !== feature).map(other => `@/${other}/**`),
            message: 'Import what the other feature offers: its index.ts.',
          },
        ],
      },
    ],
  },
}))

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

  // Imports run downwards only. App.vue, start.ts and the route table join the floors on purpose.
  keepsOut(['src/core'], ['frame', 'main', ...features], 'core/ knows no screen.', [
    'src/core/App.vue',
    'src/core/start.ts',
    'src/core/router/routes.ts',
  ]),
  keepsOut(['src/frame'], ['main', ...features], 'frame/ serves the screens and knows none.'),
  keepsOut(
    ['src/bridge'],
    ['core', 'frame', 'main', ...features],
    'bridge/ holds what page and host share, so it knows neither.',
  ),
  keepsOut(
    ['src/main'],
    ['core', 'frame', ...features],
    'The host shares only the types of bridge/ with the page.',
  ),
  keepsOut(['src/main/shell'], ['core', 'frame', 'bridge', 'main', ...features], 'shell/ knows no Velmora.'),
  ...featureRules,
)
