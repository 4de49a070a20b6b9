/*
 * Ties the palette in code to the style sheet, so that a colour changed in only one of them fails
 * here.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { getThemeConfig, hexToRgbTriplet } from './themeColors'

it('charts and style classes draw with the same palette', () => {
  const css = readFileSync(new URL('../../frame/theme.css', import.meta.url), 'utf8')
  const inCss = [...css.matchAll(/--color-([a-z]+)-(\d+): (#[0-9a-f]{6});/g)].map(
    ([, family, shade, color]) => `${family} ${shade} ${color}`,
  )
  const inCode = Object.entries(getThemeConfig().colors).flatMap(([family, shades]) =>
    Object.entries(shades).map(([shade, color]) => `${family} ${shade} ${color}`),
  )
  // Fifteen scales of eleven shades and two violets make 167; the count keeps two empty lists from
  // passing.
  expect(inCode).toHaveLength(15 * 11 + 2)
  expect(inCode.sort()).toEqual(inCss.sort())
})

it('gives the components of a colour for translucent fills', () => {
  expect(hexToRgbTriplet('#34c38f')).toBe('52, 195, 143')
})
