import { describe } from 'vitest'
import type { ServerOptions } from '../simulator/agent/server'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

/** The lines of the console that are in view. */
const shownLines = (app: App) =>
  app.page.locator('.console').filter({ visible: true }).locator('> div > span').allTextContents()

test('an operator follows what a server prints, across a log rotation and a restart', async ({
  app,
  agent,
}) => {
  const file = 'server_console.out'
  const dayz = agent.addServer({ state: 'server.running', files: { [file]: 'ready\nready\nPlayer "Mü' } })
  await app.openServer(dayz.id)
  await app.press('Start Streaming')
  await app.sees('Player "Mü')
  dayz.files.append(file, 'ller" is connected\n')
  await app.sees('Player "Müller" is connected')
  expect(await shownLines(app)).toEqual(['ready', 'ready', 'Player "Müller" is connected'])

  dayz.files.write(file, 'a new log\n')
  await app.sees('a new log')
  expect(await shownLines(app)).toHaveLength(4)

  dayz.files.append(file, Array.from({ length: 100 }, (_, line) => `line ${line}\n`).join(''))
  await app.sees('line 99') // the end stays in view
  dayz.kill()
  await app.sees('Waiting for server...')
  dayz.files.write(file, 'next run\n')
  dayz.setState('server.running')
  await app.sees('next run')
  expect(await shownLines(app)).toEqual(['next run'])
})

test('a console whose file never comes can be stopped', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running' })
  await app.openServer(dayz.id)
  await app.press('Start Streaming')
  await app.sees('Waiting for console output...')
  await app.press('Log File')
  await app.sees('Waiting for log file...')
  await app.page.getByRole('button', { name: 'Stop', exact: true }).last().click() // the first stops the server
  await app.sees('Start Streaming')
})

test('a file that is too long for the line is asked for once, but again after a lost connection', async ({
  app,
  agent,
}) => {
  app.expectError(/WebSocket/)
  /** When half a minute has passed since the question. */
  async function hangUpLate() {
    await app.page.evaluate(() => {
      const now = performance.now.bind(performance)
      performance.now = () => now() + 31_000
    })
    agent.hangUp()
  }
  const dayz = agent.addServer({ state: 'server.running', files: { 'server_console.out': 'ready\n' } })
  await app.openServer(dayz.id)
  agent.ignore('read_file')
  await app.press('Start Streaming')
  await agent.received('read_file')
  agent.hangUp()
  await agent.received('read_file', 2)

  await hangUpLate()
  await app.sees('The log is too long for this connection. It can be downloaded under "Files".')
  await app.missesText('Connection lost.')

  await app.press('Files')
  await app.page.getByRole('treeitem', { name: 'server_console.out' }).click()
  await agent.received('read_file', 3)
  await hangUpLate()
  await app.sees('The file is too long for this connection. It can be downloaded.')
  await app.missesText('Connection lost.')
  await app.press('Overview')
  agent.stopTricks()
  await app.press('Start Streaming')
  await app.sees('ready')
  await app.missesText(/too long/)
  expect(agent.requestsFor('read_file')).toHaveLength(4)
})

describe('on a Windows host', () => {
  test.override('agentOptions', { os: 'windows' })

  test('every game shows the log that it writes itself', async ({ app, agent }) => {
    const games: ServerOptions[] = [
      {
        title: 'dayz_pc',
        gameConfig: { logFile: 'server_console.log' },
        files: { 'profiles/server_console.log': 'DayZ starts' },
      },
      {
        title: 'arma_reforger_pc',
        record: { process: { launch_params: ['-profile', '"C:\\srv\\deployments\\arma\\my profile"'] } },
        files: {
          'my profile/logs/logs_2024-05-01_10-00-00/console.log': 'An earlier run',
          'my profile/logs/logs_2024-05-02_08-00-00/console.log': 'Reforger starts',
        },
        id: 'arma',
      },
      { title: 'valheim', files: { 'console.log': 'Valheim starts' } },
    ]
    const servers = games.map(game => agent.addServer({ state: 'server.running', ...game }))
    for (const { id } of servers) {
      await app.openServer(id)
      await app.press('Start Streaming')
      await app.sees(/^(DayZ|Reforger|Valheim) starts$/)
    }
  })

  test('a console whose file could not be named says so, and comes as soon as it can', async ({
    app,
    agent,
  }) => {
    const dayz = agent.addServer({
      state: 'server.running',
      gameConfig: { logFile: 'server_console.log' },
      files: { 'profiles/server_console.log': 'DayZ starts' },
    })
    agent.refuse('server_gameconfig_read', 'file-error')
    await app.openServer(dayz.id)
    await app.sees('The name of the log file could not be read')
    agent.stopTricks()
    await app.press('Try again')
    await app.press('Start Streaming')
    await app.sees('DayZ starts')
  })

  test('a Rust server shows its newest log, once there is one', async ({ app, agent }) => {
    const rust = agent.addServer({ title: 'rust_pc', state: 'server.running', files: { 'logs/old.txt': '' } })
    await app.openServer(rust.id)
    const retry = agent.hold('server_filetree')
    agent.refuse('server_filetree', 'file-error', '', { times: 1 })
    await app.press('Start Streaming')
    await app.sees('Request failed. Retry 1/5 in 1s...')
    rust.files.write('logs/VelmoraRustLogfile-2024-05-02T09-15-00.log', 'the newest\n')
    rust.files.write('logs/VelmoraRustLogfile-2024-05-01T10-00-00.log', 'older\n')
    retry.release()
    await app.sees('the newest')
    rust.files.append('logs/VelmoraRustLogfile-2024-05-02T09-15-00.log', 'its end\n')
    await app.sees('its end')
    rust.record.runtime_since = '2024-05-03 07:00:00 +0000 UTC' // nobody saw it go down
    agent.refuse('server_filetree', 'file-error', '', { times: 1 })
    await agent.received('server_filetree', agent.requestsFor('server_filetree').length + 1)
    rust.files.write('logs/VelmoraRustLogfile-2024-05-03T07-00-00.log', 'the next run\n')
    await app.sees('the next run')
    expect(await shownLines(app)).toEqual(['the next run'])

    await app.press('RCon')
    await app.fill('RCon console', 'say hello')
    await app.page.keyboard.press('Enter')
    await app.sees('Done: say hello')
  })
})

describe('on a host that captures the windows of its servers', () => {
  test.override('agentOptions', { os: 'windows' })

  const captured: ServerOptions = {
    state: 'server.running',
    record: {
      process: { streaming: { enabled: true }, launch_params: ['-dologs'] },
      internal_state: { stravik_available: true, stravik_running: true },
    },
  }

  test('the log beside a live console, which a slow agent offers late, is read on after a restart', async ({
    app,
    agent,
  }) => {
    agent.titles.features.dayz_pc = { ServerStreamingType: 3 }
    agent.delay('title_features', 1_500)
    const log = 'profiles/console.log'
    const dayz = agent.addServer({
      ...captured,
      gameConfig: { logFile: 'console.log' },
      files: { [log]: 'first run' },
    })
    await app.openServer(dayz.id)
    await app.press('Log file')
    await app.press('Start Streaming')
    await app.sees('first run')
    dayz.setState('server.stopped')
    await app.sees('Waiting for server...')
    dayz.files.write(log, 'second run')
    dayz.setState('server.running')
    await app.sees('second run')
  })

  test('an operator sees a server live and presses into its window', async ({ app, agent }) => {
    agent.titles.features.dayz_pc = { ServerStreamingType: 3 }
    const dayz = agent.addServer(captured)
    await app.openServer(dayz.id)
    await app.press('Start live console')
    await app.sees('Waiting for first frame...')
    dayz.stream(await drawFrame(app, 'darkgreen'))
    const picture = app.page.locator('img[src^="blob:"]')
    const first = await picture.getAttribute('src')
    dayz.stream(await drawFrame(app, 'darkblue'))
    await expect.poll(() => picture.getAttribute('src')).not.toBe(first)
    expect(await canLoad(app, first!)).toBe(false)

    // The picture is shown whole, with margins at its left and right.
    const box = (await picture.boundingBox())!
    const width = (box.height * 640) / 360
    const left = box.x + (box.width - width) / 2
    const { mouse } = app.page
    await mouse.click(left - 5, box.y + 50)
    await mouse.move(left + width / 4, box.y + box.height / 2)
    await mouse.down()
    await mouse.move(left - 50, box.y)
    await mouse.up()
    await mouse.move(left + width / 2, box.y + box.height / 2)
    await mouse.wheel(0, 100)
    const near = (share: number) => expect.closeTo(share, 2)
    await expect
      .poll(() => dayz.streamInput)
      .toEqual([
        { t: 'mouse', a: 'down', b: 1, x: near(0.25), y: near(0.5) },
        { t: 'mouse', a: 'up', b: 1, x: near(0.25), y: near(0.5) },
        { t: 'wheel', d: -1, x: near(0.5), y: near(0.5) },
      ])

    await app.press('Open in a window')
    await app.page.keyboard.press('Escape')
    await app.page.getByRole('dialog').waitFor({ state: 'detached' })
    await app.page.getByRole('button', { name: 'Stop', exact: true }).last().click() // the first stops the server
    await app.sees('Start live console')
    await agent.received('server_stream_cancel')

    await app.press('Start live console')
    await app.sees('Waiting for first frame...')
    const signIns = agent.requestsFor('whoami').length
    agent.hangUp()
    await agent.received('whoami', signIns + 1)
    await app.sees('Waiting for first frame...') // a short break leaves it alone
    app.expectError(/^WebSocket connection/)
    agent.users.first.password = 'changed'
    agent.hangUp()
    await app.sees('Start live console')
  })
})

async function drawFrame(app: App, colour: string): Promise<Buffer> {
  const url = await app.page.evaluate(colour => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 })
    const brush = canvas.getContext('2d')!
    brush.fillStyle = colour
    brush.fillRect(0, 0, 640, 360)
    return canvas.toDataURL('image/jpeg')
  }, colour)
  return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
}

const canLoad = (app: App, address: string) =>
  app.page.evaluate(async address => {
    const picture = new Image()
    picture.src = address
    return picture.decode().then(
      () => true,
      () => false,
    )
  }, address)
