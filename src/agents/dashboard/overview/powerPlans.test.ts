/*
 * Checks the path from a printed list of power plans to the active plan that slows a game server
 * down, if there is one.
 */
import { expect, it } from 'vitest'
import { inefficientScheme, parsePowerSchemes } from './powerPlans'

/**
 * Joins the lines with CRLF and puts an asterisk behind the active plan. The heading has an
 * asterisk too, which must not count, and one GUID is in capitals to show that it gets lowered.
 */
const listing = (active: 'Balanced' | 'Power saver' | 'High performance (AMD)') =>
  [
    '',
    'Existing Power Schemes (* Active)',
    '-----------------------------------',
    'Power Scheme GUID: 381B4222-F694-41F0-9685-FF5BB260DF2E  (Balanced)',
    'Power Scheme GUID: 8c5e7fda-e8bf-4a96-9a85-a6e23a8c635c  (High performance (AMD))',
    'Power Scheme GUID: a1841308-3541-4fab-bc81-f71556f20b4a  (Power saver)',
  ]
    .map(line => (line.includes(`(${active})`) ? `${line} *` : line))
    .join('\r\n')

it.each([
  ['Balanced', '381b4222-f694-41f0-9685-ff5bb260df2e'],
  ['Power saver', 'a1841308-3541-4fab-bc81-f71556f20b4a'],
  ['High performance (AMD)', undefined],
] as const)('with the plan %s, the one to complain of is %s', (active, guid) => {
  const schemes = parsePowerSchemes(listing(active))
  // The empty line, the heading and the dashes hold no GUID and yield nothing.
  expect(schemes).toHaveLength(3)
  expect(inefficientScheme(schemes)?.guid).toBe(guid)
  if (guid) expect(inefficientScheme(schemes)?.name).toBe(active)
})
