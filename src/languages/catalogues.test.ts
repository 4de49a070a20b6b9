import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import english from './en.json'
import sameAsEnglish from './same-as-english.json'
import untranslated from './untranslated.json'

const folder = import.meta.dirname
const codes = readdirSync(folder).flatMap(file => /^([a-z]{2}(?:-[a-z]{2})?)\.json$/.exec(file)?.[1] ?? [])

const texts = leavesOf(english)

describe('the keys that the code names', () => {
  const source = join(folder, '..')
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(
    file => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts'),
  )

  it('all have an English text', () => {
    const unknown = files.flatMap(file =>
      keysNamedIn(readFileSync(join(source, file), 'utf8'))
        .filter(key => !hasText(key))
        .map(key => `${file}: ${key}`),
    )
    expect(unknown).toEqual([])
  })

  it.each([
    [`t('ServerViewBase.buttons.start')`, []],
    [`t('common.nxt')`, ['common.nxt']],
    [`<b :title="$t('common.nxt', { a })">`, ['common.nxt']],
    [`{ messageKey: 'ServerViewBase.configWarnings.gone' }`, ['ServerViewBase.configWarnings.gone']],
    ['t(`settings.tabs.${tab}`)', []],
    ['t(`settings.region.regions.${id}.lable`)', ['settings.region.regions.${id}.lable']],
    [`t('ServerViewBase.buttons')`, ['ServerViewBase.buttons']],
    [`open('settings.json')`, []],
  ])('are found in %s', (code, unknown) => {
    expect(keysNamedIn(code).filter(key => !hasText(key))).toEqual(unknown)
  })
})

describe.each(codes.filter(code => code !== 'en'))('the catalogue %s', code => {
  const catalogue: unknown = JSON.parse(readFileSync(join(folder, `${code}.json`), 'utf8'))
  const translated = leavesOf(catalogue)

  it('holds the same keys as every other translation', () => {
    const expected = [...texts.keys()].filter(key => !isListed(key, untranslated))
    expect({
      missing: expected.filter(key => !translated.has(key)),
      unknown: [...translated.keys()].filter(key => !texts.has(key)),
      // A key that is translated now leaves untranslated.json, and every other language follows.
      listedAsUntranslated: [...translated.keys()].filter(key => isListed(key, untranslated)),
    }).toEqual({ missing: [], unknown: [], listedAsUntranslated: [] })
  })

  it('keeps what the code and the screens rely on', () => {
    const faults = [...translated].flatMap(([key, text]) =>
      faultsOf(text, texts.get(key), code).map(fault => `${key}: ${fault}`),
    )
    expect(faults).toEqual([])
  })

  // Single words are often the same in two languages ("Status", "Server"); longer texts are forgotten ones.
  it('is translated, but for what same-as-english.json lists', () => {
    const meant = [...sameAsEnglish.everywhere, ...((sameAsEnglish as Record<string, string[]>)[code] ?? [])]
    const forgotten = [...translated].filter(
      ([key, text]) => text === texts.get(key) && wordsIn(text) > 1 && !isListed(key, meant),
    )
    expect(forgotten.map(([key]) => key)).toEqual([])
  })
})

/** Every value below `group` under its dotted path. */
function leavesOf(group: unknown, path = ''): Map<string, unknown> {
  if (typeof group !== 'object' || group === null || Array.isArray(group)) return new Map([[path, group]])
  return new Map(
    Object.entries(group).flatMap(([name, value]) => [...leavesOf(value, path ? `${path}.${name}` : name)]),
  )
}

/** Whether the list holds the key itself or a group around it. */
function isListed(key: string, list: string[]) {
  return list.some(path => key === path || key.startsWith(`${path}.`))
}

/** The quoted texts that read like keys: all that `t` is asked for, and what only looks like one. */
function keysNamedIn(code: string) {
  const quoted = /(\b(?:t|translate)\(\s*)?(['"`])([A-Za-z]\w*(?:\.(?:\w|\$\{[^{}]*\})+)+)\2/g
  return [...code.matchAll(quoted)]
    .filter(([, asked, , key = '']) => asked || looksLikeKey(key))
    .map(([, , , key = '']) => key)
}

/** File names and the like share at most a namespace's name; groups are named to build keys in them. */
function looksLikeKey(key: string) {
  const [namespace = '', member = ''] = key.split('.')
  const members = (english as Record<string, object>)[namespace]
  if (!members || [...texts.keys()].some(known => known.startsWith(`${key}.`))) return false
  return member.startsWith('${') || member in members
}

/** A key put together at run time (`settings.tabs.${tab}`) has to fit at least one text. */
function hasText(key: string) {
  if (!key.includes('${')) return texts.has(key)
  const pattern = new RegExp(`^${key.replaceAll('.', '\\.').replace(/\$\{[^{}]*\}/g, '.+')}$`)
  return [...texts.keys()].some(known => pattern.test(known))
}

function faultsOf(text: unknown, original: unknown, code: string) {
  if (typeof text !== 'string' || text.trim() === '') return ['is no text']
  if (typeof original !== 'string') return []

  const faults: string[] = []
  const keeps = (what: string, pattern: RegExp) => {
    const [here, there] = [text, original].map(value => (value.match(pattern) ?? []).sort().join(' '))
    if (here !== there) faults.push(`${what}: ${JSON.stringify(here)} instead of ${JSON.stringify(there)}`)
  }
  keeps('placeholders', /\{+\w+\}+/g)
  keeps('line breaks', /\n/g)
  keeps('blanks at the ends', /^\s+|\s+$/g)

  // French and Chinese typesetting has its own ellipsis, so "…" may stand for "..." there.
  const ellipses = code === 'fr' || code === 'zh' ? ['...', '…'] : ['...']
  if (original.includes('...') && !ellipses.some(sign => text.includes(sign))) faults.push('lacks the "..."')
  if (original.includes('…') && !text.includes('…')) faults.push('lacks the "…"')

  if (/<[a-z/!]|&#?\w+;|\\/i.test(text)) faults.push('holds markup, which would be shown as it stands')
  return faults
}

/** Words of two letters or more, without placeholders, abbreviations and host names. */
function wordsIn(text: unknown) {
  return (
    String(text)
      .replace(/\{+\w+\}+|\S+\.\S+/g, ' ')
      .match(/(?<![\p{L}\d])\p{L}\p{Ll}+(?![\p{L}\d])/gu)?.length ?? 0
  )
}
