/*
 * Checks that a provider is recognised by its network, organisation or ISP name, in either case,
 * and that the answer is the network's full name.
 */
import { expect, it } from 'vitest'
import { troubledProvider } from './hostingProvider'

// Without `string` there is nothing to return, so a match in `org` alone gives undefined.
it.each([
  ['the network has its name', { string: 'AS16276 OVH SAS' }, 'AS16276 OVH SAS'],
  ['only the ISP has its name', { string: 'AS64500', isp: 'ovh hosting' }, 'AS64500'],
  ['the network has no name', { org: 'OVH' }, undefined],
  ['it is another one', { string: 'AS64500', org: 'Host', isp: 'Host' }, undefined],
])('names a troubled provider when %s', (_, as, network) => {
  expect(troubledProvider({ as })).toBe(network)
})

it.each([undefined, null, false] as const)('knows nothing from %s', unknown => {
  expect(troubledProvider(unknown)).toBeUndefined()
})
