/** One small tile for each title, drawn on a grid of 16 so that it stays sharp in the sidebar. */
import type { TitleKey } from './titleCatalog'

const letters = {
  A: 'M4.5 12.2 8 4l3.5 8.2M5.7 9.8h4.6',
  C: 'M11 6C10.4 5.2 9.4 4.7 8.3 4.7 6.3 4.7 5 6.1 5 8s1.3 3.3 3.3 3.3c1.1 0 2.1-.5 2.7-1.3',
  D: 'M5.8 4.8H8a3.2 3.2 0 0 1 0 6.4H5.8z',
  E: 'M10.8 4.9H6v6.2h4.8M6 8h4.2',
  F: 'M6 12.2V4.9h4.9M6 8.4h4.1',
  G: 'M10.8 6C10.3 5.2 9.3 4.7 8.2 4.7 6.2 4.7 5 6.1 5 8s1.2 3.3 3.2 3.3c1.7 0 2.8-1 2.8-2.9H8.2',
  K: 'M5.8 3.8v8.4M11 3.8 6.2 8.9M7.8 7.4l3.4 4.8',
  /** The same letter, raised. */
  'K ascended': 'M5.8 2.6v6.8M10.6 2.6 6.2 6.8M7.8 5.4l3 4M4.4 12.4h7.2',
  P: 'M5.8 12.2V4.8h2.6a2.2 2.2 0 0 1 0 4.4H5.8',
  R: 'M5.8 12.2V4.8h2.6a2 2 0 0 1 0 4.1H5.8M8.3 8.9l2.4 3.3',
  S: 'M10.7 6C10.2 5.1 9.2 4.7 8 4.7c-1.5 0-2.5.6-2.5 1.6 0 2.2 5.3 1.1 5.3 3.4 0 1-1.1 1.6-2.7 1.6-1.4 0-2.4-.5-2.9-1.4',
  V: 'M4.7 3.8 8 11.6l3.3-7.8',
  W: 'M3.2 3.8l2.2 7.6L8 5l2.6 6.4 2.2-7.6',
  Z: 'M5 4.9h5.6l-5.3 6.2H11',
  3: 'M5.2 4.9h5L7.9 7.5c1.8 0 2.9.6 2.9 1.9 0 1.2-1.1 1.9-2.7 1.9-1.3 0-2.3-.4-2.9-1.3',
  7: 'M5 4.9h5.6l-3.4 7.3',
}

function tile(colour: string, letter: keyof typeof letters, isExperimental = false) {
  const corner = isExperimental ? '<path fill="#f1b44c" d="M9 0h4a3 3 0 0 1 3 3v4z"/>' : ''
  const svg =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16">' +
    `<rect width="16" height="16" rx="3" fill="${colour}"/>${corner}` +
    `<path fill="none" stroke="#fff" stroke-width="1.9" d="${letters[letter]}"/></svg>`
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

export const TITLE_IMAGES: Record<TitleKey, string> = {
  dayz_pc: tile('#5d6f57', 'D'),
  dayz_experimental_pc: tile('#5d6f57', 'D', true),
  rust_pc: tile('#a24a35', 'R'),
  rust_staging_pc: tile('#a24a35', 'R', true),
  arma_reforger_pc: tile('#59697d', 'A'),
  arma_exp_reforger_pc: tile('#59697d', 'A', true),
  squad: tile('#6b6f3c', 'S'),
  squad_experimental: tile('#6b6f3c', 'S', true),
  scum: tile('#8a2f3f', 'C'),
  ark_se: tile('#2f7a6f', 'K'),
  ark_sa: tile('#3f6f9e', 'K ascended'),
  valheim: tile('#7d6a48', 'V'),
  sdtd: tile('#8f3a2a', 7),
  palworld: tile('#3f7891', 'P'),
  pzomboid: tile('#7c4c52', 'Z'),
  pzomboid_unstable: tile('#7c4c52', 'Z', true),
  enshrouded: tile('#6a558f', 'E'),
  windrose: tile('#2f6380', 'W'),
  arma3: tile('#4d5c45', 3),
  satisfactory: tile('#b3662b', 'F'),
  garrysmod: tile('#2f62b0', 'G'),
}
