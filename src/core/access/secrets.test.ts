/*
 * Checks that secrets are replaced by a given mark, here '?', while everything around them stays
 * readable. `maskSecrets` and `maskSecretsToSend` take records, and `maskSecretText` takes a line
 * of free text. Besides the results, the tests hold the text search to a time limit on long input.
 */
import { expect, it } from 'vitest'
import { maskSecrets, maskSecretsToSend, maskSecretText } from './secrets'

it('hides secrets at any depth', () => {
  const record = {
    process: { rcon_password: 'x', ports: { game: 2302 }, launch_params: ['+rcon.password', 'x', '-a'] },
    environment: { priorityApiKey: 'x', hasToken: true, password: '' },
    users: [{ name: 'op', credentials: { user: 'op' } }],
  }
  // A flag like `hasToken` and an empty password stay, so one can still see whether something is
  // set. `credentials` is replaced as a whole, including the user name in it.
  expect(maskSecrets(record, '?')).toEqual({
    process: { rcon_password: '?', ports: { game: 2302 }, launch_params: ['+rcon.password', '?', '-a'] },
    environment: { priorityApiKey: '?', hasToken: true, password: '' },
    users: [{ name: 'op', credentials: '?' }],
  })
})

// A secret ends where its notation ends. In the map line 'a,b' is one value up to the next '?', so
// the result shows the mark followed by the separator. In the ftp address the password runs to the
// last '@', 'ge:h@im', while ':80' in an address without a user remains a port.
it.each([
  ['-port=2302 -password=geheim -mod=a', '-port=2302 -password=? -mod=a'],
  ['+rcon.password "two words" +rcon.port 28016', '+rcon.password ? +rcon.port 28016'],
  ['Map?ServerAdminPassword=a,b?MaxPlayers=10', 'Map?ServerAdminPassword=??MaxPlayers=10'],
  ['{"rcon_password":"a\\"b","port":1}', '{"rcon_password":?,"port":1}'],
  ['Authorization: Bearer abc.def', 'Authorization: Bearer ?'],
  ['-authkey 0A1B -game csgo "X-Api-Key": "0A1B"', '-authkey ? -game csgo "X-Api-Key": ?'],
  ['+sv_setsteamaccount 0A1B +map de_dust2 GSLT=0A1B', '+sv_setsteamaccount ? +map de_dust2 GSLT=?'],
  ['to ftp://op:ge:h@im@host:21/a from http://host:80/b', 'to ftp://op:?@host:21/a from http://host:80/b'],
  ['{"url":"https://chat.example/api/webhooks/17/geheim"}', '{"url":"https://chat.example/api/webhooks/?"}'],
  ['Player "Ilse" is connected (id=76561190000031954)', 'Player "Ilse" is connected (id=76561190000031954)'],
])('hides the secret of a line: %s', (line, masked) => {
  expect(maskSecretText(line, '?')).toBe(masked)
})

it('hides a long secret whole', () => {
  expect(maskSecretText(`"private_key":"BEGIN ${'MII '.repeat(1_000)}",`, '?')).toBe('"private_key":?,')
  expect(maskSecretText(`-token=${'a'.repeat(10_000_000)} -x`, '?')).toBe('-token=? -x')
})

// Both texts come to 250,000 characters in which a secret seems to begin every five. A search that
// read on to the end from each of these places would take time that grows with the square of the
// length.
it.each(['token', '://a:'])('reads a text full of %j without holding up the page', part => {
  // Processor time is measured rather than the clock, so waiting for other processes doesn't
  // count.
  const begun = process.cpuUsage()
  maskSecretText(part.repeat(50_000))
  expect(process.cpuUsage(begun).user).toBeLessThan(5_000_000) // microseconds
})

it('hides launch arguments in what is sent away, also where the value is an argument of its own', () => {
  const record = {
    rcon_password: 'x',
    launch_params: ['-rconPassword', 'x', '-name', 'Mine', '-adminpassword=x'],
  }
  // The name of an argument stays and only its value goes, whether it follows '=' or is the next
  // element.
  expect(maskSecretsToSend(record, '?')).toEqual({
    rcon_password: '?',
    launch_params: ['-rconPassword', '?', '-name', 'Mine', '-adminpassword=?'],
  })
})
