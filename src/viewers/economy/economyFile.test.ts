/*
 * Checks that editing economy XML changes what was asked and keeps the rest as it was written.
 * Each test reads a text into an `EconomyFile` for one kind of file, passes an edit with changed,
 * removed or added entries, and looks at the text that comes back. Entries are addressed by id,
 * and edits build on those before them. The samples are deliberately untidy, with odd numbers,
 * unknown attributes and comments in awkward places.
 */
import { DOMParser } from '@xmldom/xmldom'
import { expect, it, vi } from 'vitest'
import { EconomyFile, type EconomyKind, type Edit } from './economyFile'
import { eventsFile } from './events/economyEvent'
import { globalsFile } from './globals/globalVar'
import { formatChance, spawnableTypesFile } from './spawnableTypes/spawnableType'
import { newTypeDefaults, typesFile, type EconomyType } from './types/economyType'

// Node has no `DOMParser` of its own. This must stand at the top level and not in a hook, because
// the table of `it.each` below already edits files while the tests are being collected.
vi.stubGlobal('DOMParser', DOMParser)

/**
 * Holds what is easily lost: a padded number, a lifetime that is no number, an unknown flag, a
 * `usage` without a name, CDATA, and a comment over two lines.
 */
const TYPES = `<?xml version="1.0"?>\r
<!DOCTYPE types [ <!ELEMENT type ANY> ]>
<!-- weapons first -->
<types>
    <type name="AKM">
        <nominal> 015 </nominal><lifetime>abc</lifetime>
        <flags count_in_map="yes" extra="1"/>
        <category name="weapons"/><usage name="Military"/><usage user="a"/><value name="Tier4"/>
        <note><![CDATA[1 < 2]]></note>
    </type>
    <!-- two
         lines -->
    <type name="Apple &amp; &quot;co&quot;"><nominal>60</nominal><category user="mine"/><empty> </empty></type>
</types>
`

/**
 * A file read on its own numbers its entries from 0, so id 0 is the first one.
 */
const first = <Item extends { name: string }>(file: EconomyFile<Item>, change: (item: Item) => Item) =>
  file.edit({ change: new Map([[0, change(file.entries[0]!.item)]]) })

it('prints the whole file anew with the first change and keeps what no field shows', () => {
  const file = new EconomyFile(typesFile, TYPES)
  // `Military` goes, but `<usage user="a"/>` stays, since it has no name that the list could show.
  // The new elements come last, the missing flags are written as 0, and `015` keeps its zero.
  const text = first(file, type => ({ ...type, usage: ['Police'], restock: 1800 }))
  expect(text).toBe(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<!DOCTYPE types [ <!ELEMENT type ANY> ]>
<!-- weapons first -->
<types>
	<type name="AKM">
		<nominal>015</nominal>
		<lifetime>abc</lifetime>
		<flags count_in_map="yes" extra="1" count_in_cargo="0" count_in_hoarder="0" count_in_player="0" crafted="0" deloot="0"/>
		<category name="weapons"/>
		<usage user="a"/>
		<value name="Tier4"/>
		<note><![CDATA[1 < 2]]></note>
		<restock>1800</restock>
		<usage name="Police"/>
	</type>
	<!-- two
         lines -->
	<type name="Apple &amp; &quot;co&quot;">
		<nominal>60</nominal>
		<category user="mine"/>
		<empty>
		</empty>
	</type>
</types>`)
})

it('writes only what changed, with the outcome of writing and reading everything each time', () => {
  // Names repeat after seven entries, so a name can't identify an entry here. The leading zeros
  // show whether untouched numbers keep their spelling.
  const names = Array.from(
    { length: 30 },
    (_, index) => `<type name="T${index % 7}"><nominal>0${index}</nominal></type>`,
  )
  const text = `<types><!-- a -->${names.join('\n')}</types>`
  const file = new EconomyFile(typesFile, text)
  // The reference: this text is read afresh before each edit, while `file` lives through all of
  // them.
  let whole = text
  file.prepare(10)

  // Edits are functions of the entries because ids drift apart: after a removal the long-lived
  // file keeps its ids, whereas a fresh reading counts from 0 again. Positions agree in both. The
  // count goes from 30 to 28 with the removal, to 29 with the addition, and the `cost` change then
  // reaches the last nine.
  const edits: ((entries: readonly { id: number; item: EconomyType }[]) => Edit<EconomyType>)[] = [
    entries => ({ change: new Map([[entries[3]!.id, { ...entries[3]!.item, nominal: 2.5 }]]) }),
    entries => ({ change: new Map([[entries[9]!.id, { ...entries[9]!.item, name: 'Other' }]]) }),
    entries => ({ remove: new Set([entries[0]!.id, entries[5]!.id]) }),
    () => ({ add: [{ ...newTypeDefaults(), name: 'New', nominal: '' }] }),
    entries => ({ change: new Map(entries.slice(20).map(({ id, item }) => [id, { ...item, cost: 7 }])) }),
    entries => ({ remove: new Set([entries.at(-1)!.id]) }),
  ]
  for (const edit of edits) {
    const fresh = new EconomyFile(typesFile, whole)
    whole = fresh.edit(edit(fresh.entries))
    // Text and items are both compared, after every step, so a difference shows up at the edit
    // that caused it.
    expect(file.edit(edit(file.entries))).toBe(whole)
    expect(file.entries.map(({ item }) => item)).toEqual(
      new EconomyFile(typesFile, whole).entries.map(({ item }) => item),
    )
  }
})

it('knows its entries again in another reading, so that nothing done to a ticked one reaches another', () => {
  const typesOf = (...names: string[]) =>
    `<types>${names.map(name => `<type name="${name}"/>`).join('\r\n')}</types>`
  // The ids are 0 to 3, and 0 is then removed. In the next reading both `B` and `C` keep theirs,
  // and `New` gets 4: the freed 0 isn't given out again, or a selection that still holds it would
  // hit the wrong entry.
  const file = new EconomyFile(typesFile, typesOf('A', 'B', 'B', 'C'))
  file.edit({ remove: new Set([0]) })
  const again = new EconomyFile(typesFile, typesOf('New', 'B', 'B', 'C'), file)
  expect(again.entries.map(({ id, item }) => [id, item.name])).toEqual([
    [4, 'New'],
    [1, 'B'],
    [2, 'B'],
    [3, 'C'],
  ])
})

it('writes no character that would make the file unreadable', () => {
  const file = new EconomyFile(typesFile, '<types><type name="A"/></types>')
  // XML 1.0 forbids the vertical tab, NUL and half a surrogate pair. The complete pair before the
  // lone half must survive.
  expect(first(file, type => ({ ...type, name: '\v\0Café \uD83D\uDE00\uD83D' }))).toContain(
    '<type name="Café \uD83D\uDE00"/>',
  )
})

it('keeps the comments within entries that a change has nothing to do with', () => {
  const file = new EconomyFile(
    typesFile,
    '<types><type name="A"/><type name="B"><nominal>5<!-- was 10 --></nominal></type></types>',
  )
  // The change is to `A`, the comment sits inside `B`.
  expect(first(file, type => ({ ...type, nominal: 1 }))).toContain('<!-- was 10 -->')
})

/** The text after a change of nothing but the first entry's name. */
const renamed = <Item extends { name: string }>(kind: EconomyKind<Item>, text: string) =>
  first(new EconomyFile(kind, text), item => ({ ...item, name: ' B ' })) // as it was pasted
/**
 * These wrap a fragment in the smallest file of its kind and rename the entry, so the fragment
 * itself is never part of the change.
 */
const inType = (inner: string) => renamed(typesFile, `<types><type name="A">${inner}</type></types>`)
const inEvent = (inner: string) => renamed(eventsFile, `<events><event name="A">${inner}</event></events>`)
const inSpawns = (inner: string) => renamed(spawnableTypesFile, `<s><type name="A">${inner}</type></s>`)
const inGlobal = (inner: string) => renamed(globalsFile, `<variables><var name="A" ${inner}/></variables>`)

// Reading these values as numbers or flags and printing them again would alter them: `015` would
// become 15, and `1e3` 1000. Fields that weren't changed must keep their text.
it.each([
  [inType('<nominal>015</nominal>'), ['<nominal>015<']],
  [inType('<cost>15kg</cost><min>2.5</min><restock/>'), ['<cost>15kg<', '<min>2.5<', '<restock/>']],
  [inType('<flags crafted="01" deloot="yes"/>'), ['crafted="01" deloot="yes"']],
  [inType('<usage name="a&#10;b&#9;c"/>'), ['name="a&#10;b&#9;c"']],
  [inEvent('<max>+5</max><flags deletable="on"/>'), ['<max>+5<', 'deletable="on"']],
  [inGlobal('type="0" value="1e3"'), ['value="1e3"']],
  [inGlobal('type="1" value="1.0"'), ['value="1.0"']],
  [inGlobal('type="2" value="10;20"'), ['value="10;20"']],
  [inSpawns('<cargo chance="0,5"><item name="x "/></cargo>'), ['chance="0,5"', 'name="x "']],
  [inSpawns('<cargo chance="50%"><item name="x" chance="-"/></cargo>'), ['chance="50%"', 'chance="-"']],
])('keeps what no change touches: %#', (written, kept) => {
  // The new name proves that the edit took place, and also that pasted blanks are trimmed.
  for (const part of [...kept, 'name="B"']) expect(written).toContain(part)
})

it('edits no file with entities, which would be lost, and never has the parser fill them in', () => {
  // The first DOCTYPE is inside a comment and mustn't hide the real one. The text also breaks off,
  // so an error about entities, not about syntax, shows that the check comes before parsing.
  const text = '<!-- <!DOCTYPE old> --><!DOCTYPE types [ <!ENTITY site "x"> ]><types>&site; and no end'
  expect(() => new EconomyFile(typesFile, text)).toThrow('declares entities')
})

it('gives globals that are no numbers a value once they are changed', () => {
  const file = new EconomyFile(
    globalsFile,
    `<variables><var name="a" type="1" value="1.0"/><var name="b" type="0" value="many"/></variables>`,
  )
  // `many` reads as 0, and `type="1"` marks a float.
  expect(file.entries.map(({ item }) => [item.value, item.isFloat])).toEqual([
    [1, true],
    [0, false],
  ])
  // Only `b` is changed; its unreadable text gives way to the new number while the type stays.
  const change = new Map([[1, { ...file.entries[1]!.item, value: 2 }]])
  expect(file.edit({ change })).toContain('<var name="b" type="0" value="2"/>')
})

it('keeps what an event says that no list has, and writes a chosen place as text', () => {
  const file = new EconomyFile(
    eventsFile,
    `<events><event name="A"><position type="random"/><limit>wild</limit><children><child type="Wolf"/></children></event>
     <event name="B"><position>Random</position></event></events>`,
  )
  // The place is read from the attribute or from the text, in its own spelling. A missing limit
  // reads as `child`.
  expect(file.entries.map(({ item }) => [item.position, item.limitType])).toEqual([
    ['random', 'wild'],
    ['Random', 'child'],
  ])
  const text = first(file, event => ({ ...event, name: 'C', secondary: ' D ' }))
  expect(text).toContain(`<event name="C">
		<position>random</position>
		<limit>wild</limit>
		<children>
			<child type="Wolf"/>
		</children>
		<secondary>D</secondary>`)
  // `B` wasn't edited, but the first change prints the whole file, and so its default limit
  // appears.
  expect(text).toContain('<position>Random</position>\n\t\t<limit>child</limit>')
})

it('takes a group from the middle without shifting what the others carry', () => {
  const file = new EconomyFile(
    spawnableTypesFile,
    `<spawnabletypes><type name="A"><cargo preset="one"/><cargo chance="0.30" preset="two"/>
     <hoarder/><cargo preset="three"><item name="x" chance="0.5" mark="1"/></cargo></type></spawnabletypes>`,
  )
  // Drops `two` and appends a group. `three` moves from index 2 to 1, yet must keep its own `mark`
  // and its place after `<hoarder/>`; matching groups by index would give it the attributes of
  // `two`.
  const text = first(file, type => ({
    ...type,
    cargo: [...type.cargo.toSpliced(1, 1), { chance: 0.125, items: [{ name: ' y ', chance: 1 }] }],
  }))
  expect(text).toContain(`<cargo preset="one" chance="1.0"/>
		<hoarder/>
		<cargo preset="three" chance="1.0">
			<item name="x" chance="0.5" mark="1"/>
		</cargo>
		<cargo chance="0.125">
			<item name="y" chance="1.00"/>
		</cargo>`)
})

// At least two decimals are written, whatever stood there before, and a third is kept and not
// rounded away.
it.each([
  [0.5, '0.50', '0.50'],
  [0.5, '0.30', '0.50'],
  [0.125, undefined, '0.125'],
])('writes the chance %d, read as %s, as %s', (chance, text, written) =>
  expect(formatChance(chance, text)).toBe(written),
)
