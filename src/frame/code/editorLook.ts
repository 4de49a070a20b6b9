/*
 * Holds the look and the behaviour of the text editor as plain data. `openEditor` registers
 * `EDITOR_THEME` under a name before it creates an editor, and spreads `EDITOR_SETTINGS` into the
 * options of each one, ahead of those that vary, so that the latter win where both set the same
 * key. From the library it imports types alone, which leave nothing to load at run time. The
 * colours below are named by the role they share in the theme.
 */
import type { editor } from 'monaco-editor/editor'
import { CHART_COLORS, THEME_COLORS } from '@/core/theme/themeColors'

/**
 * Has to be a hex colour of six digits, because the theme appends two more for the opacity: `55`
 * is 85 of 255, about a third, for the selection, and `22` about 13% for one in an editor without
 * focus. A short form or an `rgb()` text would make these invalid.
 */
const accent = THEME_COLORS.primary[500]
/**
 * Shared by the text, the gutter, the minimap, the ruler and the sticky lines, which lie side by
 * side and would show seams if one of them differed. It is written out as hex because the editor's
 * themes take no CSS variables, so a change of the page's colours doesn't reach it.
 */
const well = '#0b0c10'
/**
 * For what lies above the text, such as menus, hovers and suggestions, and for a sticky line under
 * the pointer, so that they stand out from `well`.
 */
const floating = CHART_COLORS.tooltipBgColor.dark
/**
 * Goes with `floating`: it borders those same surfaces and separates the items of a menu. Input
 * fields have a lighter border of their own.
 */
const edge = CHART_COLORS.tooltipBorderColor.dark
/**
 * The last two digits are the opacity, here zero. A border or shadow has to be switched off by
 * such a value: the theme inherits from `vs-dark`, so a key that is merely left out falls back to
 * the colour given there or to the editor's default.
 */
const none = '#00000000'

/** Surfaces and texts in the colours of `theme.css`; the languages keep the editor's own. */
export const EDITOR_THEME: editor.IStandaloneThemeData = {
  base: 'vs-dark',
  inherit: true,
  rules: [],
  colors: {
    'editor.background': well,
    'editorGutter.background': well,
    'minimap.background': well,
    'editorOverviewRuler.background': well, // long lines would show through beside the minimap
    'editorStickyScroll.background': well,
    'editorStickyScrollHover.background': floating,
    'editor.foreground': CHART_COLORS.tooltipTitleColor.dark,
    'editorLineNumber.foreground': CHART_COLORS.textColor.dark,
    'editorLineNumber.activeForeground': '#ffffff',
    'editorCursor.foreground': accent,
    focusBorder: accent,
    'editor.selectionBackground': `${accent}55`,
    'editor.inactiveSelectionBackground': `${accent}22`,
    'editor.lineHighlightBackground': '#ffffff0a',
    'editor.lineHighlightBorder': none,
    'editorOverviewRuler.border': none,
    'editorBracketHighlight.foreground1': THEME_COLORS.yellow[400],
    'editorBracketHighlight.foreground2': THEME_COLORS.purple[400],
    'editorBracketHighlight.foreground3': THEME_COLORS.blue[400],
    'scrollbar.shadow': none,
    'scrollbarSlider.background': '#ffffff26',
    'scrollbarSlider.hoverBackground': '#ffffff40',
    'scrollbarSlider.activeBackground': '#ffffff4d',
    'widget.shadow': '#00000080',
    'widget.border': edge,
    'editorWidget.background': floating,
    'editorWidget.border': edge,
    'editorWidget.resizeBorder': none,
    'editorHoverWidget.background': floating,
    'editorHoverWidget.border': edge,
    'editorSuggestWidget.background': floating,
    'editorSuggestWidget.border': edge,
    'editorSuggestWidget.selectedBackground': `${accent}33`,
    'quickInput.background': floating,
    'list.hoverBackground': '#ffffff14',
    'list.activeSelectionBackground': `${accent}33`,
    'list.focusBackground': `${accent}33`,
    'dropdown.background': floating,
    'dropdown.border': edge,
    'menu.background': floating,
    'menu.border': edge,
    'menu.foreground': '#ffffff',
    'menu.selectionBackground': '#ffffff14',
    'menu.separatorBackground': edge,
    'input.background': well,
    'input.foreground': '#ffffff',
    'input.border': '#646b7a',
  },
}

/** What doesn't change from one text to the next. */
export const EDITOR_SETTINGS: editor.IStandaloneEditorConstructionOptions = {
  automaticLayout: true,
  fixedOverflowWidgets: true, // a menu of a low editor may reach beyond its edges
  useShadowDOM: false, // its menus get our colours and type
  fontFamily: '"JetBrains Mono Variable", monospace',
  fontLigatures: false,
  fontSize: 13,
  lineHeight: 20,
  padding: { top: 8, bottom: 8 },
  wordWrap: 'off',
  accessibilitySupport: 'auto',

  minimap: { enabled: true, scale: 1, showSlider: 'mouseover', renderCharacters: false },
  stickyScroll: { enabled: true, maxLineCount: 5 },
  scrollbar: { vertical: 'visible', verticalScrollbarSize: 10, horizontalScrollbarSize: 10 },
  smoothScrolling: true,
  mouseWheelZoom: true,
  scrollBeyondLastLine: false,
  overviewRulerLanes: 3,
  lineNumbers: 'on',
  lineNumbersMinChars: 4,
  glyphMargin: false,
  folding: true,
  foldingHighlight: true,
  showFoldingControls: 'mouseover',

  tabSize: 4,
  insertSpaces: true,
  detectIndentation: true,
  trimAutoWhitespace: true,
  formatOnType: false,
  formatOnPaste: false,
  matchBrackets: 'always',
  bracketPairColorization: { enabled: true },
  autoClosingBrackets: 'languageDefined',
  autoClosingQuotes: 'languageDefined',
  autoSurround: 'languageDefined',

  cursorBlinking: 'smooth',
  cursorSmoothCaretAnimation: 'on',
  cursorStyle: 'line',
  multiCursorModifier: 'alt',
  selectionHighlight: true,
  occurrencesHighlight: 'singleFile',
  renderLineHighlight: 'all',
  renderWhitespace: 'selection',
  renderControlCharacters: true,
  unusualLineTerminators: 'off',
  unicodeHighlight: { ambiguousCharacters: false }, // names in Cyrillic are no trap
  find: {
    addExtraSpaceOnTop: false,
    autoFindInSelection: 'multiline',
    seedSearchStringFromSelection: 'selection',
  },
  links: true,
  hover: { enabled: 'on', delay: 400 },
  contextmenu: true,
  dropIntoEditor: { enabled: false }, // it would write the paths of dragged files and lines into the text
  codeLens: false,

  quickSuggestions: false,
  suggestOnTriggerCharacters: false,
  acceptSuggestionOnCommitCharacter: false,
  acceptSuggestionOnEnter: 'off',
  wordBasedSuggestions: 'currentDocument',
  parameterHints: { enabled: false },
}
