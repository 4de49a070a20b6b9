/*
 * Covers how an agent's address is taken apart and how its HTTP and socket addresses are built,
 * directly on the desktop or through the gateway in browser mode. The gateway address is shared
 * state that is not reset between tests, so each test that needs it sets its own.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { acceptKey } from '@/bridge/acceptedKeys'
import { gatewayHttpBase, gatewaySocketBase } from '@/bridge/gatewayUrl'
import { outsideAddresses } from '@/bridge/outsideAddresses'
import { openTestPage } from '../stores/testPage'
import { buildAgentHttpUrl, buildAgentSocketUrl, classifyHost, parseAgentUrl } from './addresses'

afterEach(() => vi.unstubAllGlobals())

// Without a port in the address the scheme's default counts: 443 for wss, 80 for ws. The protocol
// is checked before the path, and a query doesn't matter.
it.each([
  ['wss://play.example/ws', { scheme: 'wss', host: 'play.example', port: 443, type: 'hostname' }],
  ['ws://10.0.0.7:8080/ws?a=1', { scheme: 'ws', host: '10.0.0.7', port: 8080, type: 'ipv4' }],
  ['ws://[2001:db8::1]/ws', { scheme: 'ws', host: '[2001:db8::1]', port: 80, type: 'ipv6' }],
  ['http://a/ws', { valid: false, error: 'Invalid protocol: http:. Must be "ws" or "wss".' }],
  ['ws://a/', { valid: false, error: 'Path must be "/ws". Got "/" instead.' }],
  ['ws://a/ws/', { valid: false, error: 'Path must be "/ws". Got "/ws/" instead.' }],
  ['nonsense', { valid: false }],
])('reads the address %s', (url, parts) => {
  // `parts` comes last, so its `valid: false` replaces the default.
  expect(parseAgentUrl(url)).toMatchObject({ valid: true, ...parts })
})

// An octet may have leading zeros: "010" reads as 10. 256 is too large, but digits and dots still
// pass as a host name. "cafe" is all hex digits, yet without a colon it is no IPv6.
it.each([
  ['010.0.0.1', 'ipv4'],
  ['256.0.0.1', 'hostname'],
  ['::1', 'ipv6'],
  ['[::1]', 'ipv6'],
  ['cafe', 'hostname'],
  ['a_b', 'unknown'],
  ['', 'unknown'],
])('a host "%s" is of the kind %s', (host, kind) => {
  expect(classifyHost(host)).toBe(kind)
})

// The query is cut off, and the root path adds nothing, not even a slash.
it.each([
  ['http://a:81/', '/download?token=1', 'http://a:81/download'],
  ['http://a:81', 'ws', 'http://a:81/ws'],
  ['http://a:81/', '/', 'http://a:81'],
  ['', '/', ''],
])('on the desktop %s with %s is asked at %s', (statusURL, path, url) => {
  vi.stubGlobal('desktopAPI', {})
  expect(buildAgentHttpUrl(statusURL, path)).toBe(url)
  expect(buildAgentSocketUrl('ws://a/ws')).toBe('ws://a/ws')
})

it('browser mode goes through the gateway', () => {
  outsideAddresses.gateway = 'https://gate.example/some/path/'
  expect(buildAgentHttpUrl('https://a:8443', '/download')).toBe(
    'https://gate.example/http?host=a&port=8443&tls=1&path=%2Fdownload',
  )
  expect(buildAgentSocketUrl('ws://10.0.0.7/ws')).toBe('wss://gate.example/ws?host=10.0.0.7&port=80&tls=0')

  openTestPage()
  // The key belongs to host and port, so the last address below, on port 443, goes without it. Its
  // signs must be escaped, since a bare plus in a query can read as a space.
  acceptKey('https://a:8443', 'x+/=') // once its certificate was renewed
  expect(buildAgentHttpUrl('https://a:8443')).toMatch(/&key=x%2B%2F%3D$/)
  expect(buildAgentSocketUrl('wss://a:8443/ws')).toMatch(/&key=x%2B%2F%3D$/)
  expect(buildAgentSocketUrl('wss://a/ws')).not.toContain('key')
})

it.each([
  ['https://g/', 'https://g', 'wss://g'],
  ['http://g', 'http://g', 'ws://g'],
  ['wss://g', 'https://g', 'wss://g'],
  ['ws://g/', 'http://g', 'ws://g'],
  ['g:81', 'g:81', 'wss://g:81'],
])('the gateway %s is reached at %s and %s', (gateway, http, socket) => {
  outsideAddresses.gateway = gateway
  expect([gatewayHttpBase(), gatewaySocketBase()]).toEqual([http, socket])
})
