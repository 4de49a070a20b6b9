/*
 * Checks the page's half of the bridge against a fake of the raw channels. The fake keeps
 * listeners by channel and records what is invoked, and emit plays the host by calling the
 * listeners at once. So the tests see both directions: which arguments a member sends, and how a
 * message reaches its callback.
 */
import { describe, expect, it, vi } from 'vitest'
import { createPageBridge, type HostIpc } from './page'

/** The raw channels without a host: tests send the messages themselves. */
function fakeIpc() {
  const listeners = new Map<string, ((event: { channel: string }, payload: unknown) => void)[]>()
  const invoke = vi.fn(async () => undefined)
  const ipc = {
    invoke,
    send: vi.fn(),
    on: (channel, listener) =>
      void listeners.set(channel, [...(listeners.get(channel) ?? []), listener as never]),
    // Removes by identity and stores a new list, so a listener may end itself while emit is still
    // going through the old one.
    off: (channel, listener) =>
      void listeners.set(
        channel,
        (listeners.get(channel) ?? []).filter(each => each !== (listener as never)),
      ),
    fileOnDisk: vi.fn(),
    findSocket: vi.fn(),
    whenStored: vi.fn(),
    releaseFile: vi.fn(),
  } as HostIpc
  const emit = (channel: string, payload: unknown) =>
    listeners.get(channel)?.forEach(listener => listener({ channel }, payload))
  return { ipc, emit, invoke }
}

describe('listening to the host', () => {
  it('ends one registration and keeps another of the same callback', () => {
    const { ipc, emit } = fakeIpc()
    const { desktopAPI } = createPageBridge(ipc)
    for (const [register, channel] of [
      [desktopAPI.onExternalEditChanged, 'external-edit-changed'],
      [desktopAPI.onOAuthTokensChanged, 'oauth-tokens-changed'],
      [desktopAPI.onUpdateEvent, 'update_event'],
    ] as const) {
      const heard = vi.fn()
      const stop = register(heard)
      register(heard)

      stop()
      // Ending twice must not take the second registration along. If the bridge registered the
      // callback itself, the first stop would already remove both.
      stop()
      emit(channel, {})

      expect(heard, channel).toHaveBeenCalledTimes(1)
    }
  })

  it('hands the payload as callers of each member read it', () => {
    const { ipc, emit } = fakeIpc()
    const { desktopAPI } = createPageBridge(ipc)
    const update = vi.fn()
    const signIn = vi.fn()
    desktopAPI.onUpdateEvent(update)
    desktopAPI.onOAuthFlowStatus(signIn)

    emit('update_event', { event: 'querying' })
    emit('oauth-flow-status', { status: 'waiting' })

    // This member passes the event before the payload; the sign-in one passes the payload alone.
    expect(update).toHaveBeenCalledWith(expect.anything(), { event: 'querying' })
    expect(signIn).toHaveBeenCalledWith({ status: 'waiting' })
  })

  it('opens a file viewer with the first payload only', () => {
    const { ipc, emit } = fakeIpc()
    const opened = vi.fn()
    createPageBridge(ipc).desktopAPI.onFileViewerInit(opened)

    emit('file-viewer-init', { filePath: '/a' })
    emit('file-viewer-init', { filePath: '/b' })

    // The listener ends itself on the first message, so the second finds none.
    expect(opened.mock.calls).toEqual([[{ filePath: '/a' }]])
  })
})

it('serves cached catalogues unless told otherwise', () => {
  const { ipc, invoke } = fakeIpc()
  const { exfunctions } = createPageBridge(ipc)
  // The channel is invoked before the promise comes back, so there is nothing to await. The
  // default is sent as an explicit true.
  void exfunctions.requestModList('dayz')
  void exfunctions.requestModList('dayz', false)
  expect(invoke.mock.calls).toEqual([
    ['requestModList', 'dayz', true],
    ['requestModList', 'dayz', false],
  ])
})
