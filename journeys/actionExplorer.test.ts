/*
 * Drives the debug menu behind F6 through one whole request, from a refused list of actions to the
 * parameters that the agent receives.
 */
import { expect, test } from './harness/test'

test('a developer sends any action with its parameters, lists among them', async ({ app, agent }) => {
  await app.openAgent()
  await app.sees('Game Titles') // the sidebar knows the agent
  // Only the first request for the list fails, so the second F6 opens the menu.
  agent.refuse('list_actions', 'busy', 'Ask again later', { times: 1 })
  await app.page.keyboard.press('F6')
  await app.sees('Ask again later')
  await app.missesText('Debug Menu [Toggle F6]')
  await app.page.keyboard.press('F6')
  const menu = app.within('Debug Menu')
  await menu.sees('Debug Menu [Toggle F6]')

  await menu.fill('Search actions...', 'give_roles')
  await menu.press(/^user_give_roles/)
  await menu.fill(/^username/, 'robin')
  const roles = menu.within('roles')
  for (const role of ['operator', 'guest', 'admin']) {
    await roles.fill('New string item', role)
    await roles.field('New string item').press('Enter')
  }
  await roles.fill('Item 1', 'owner')
  // Counting starts at 0, so this removes the second item: owner, guest, admin becomes owner,
  // admin.
  await roles.root.getByRole('button', { name: 'Remove' }).nth(1).click()
  await menu.press('Execute')
  await menu.sees('Response:')
  expect(agent.requestsFor('user_give_roles')).toEqual([{ username: 'robin', roles: ['owner', 'admin'] }])
  await menu.sees('"status": "error"') // nobody is called so

  await app.page.keyboard.press('F6')
  await app.missesText('Debug Menu [Toggle F6]')
})
