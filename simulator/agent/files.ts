/*
 * Answers file requests by working on the in-memory tree of the server that the request names.
 * Reading and writing carry the contents as base64, while downloads and uploads answer with a
 * token for a separate transfer. Reads, deletions and moves that find nothing end in a
 * `file-error` refusal.
 */
import type { FileActions } from '@/core/protocol/files'
import { packZip, unpackZip } from '../../scripts/packaging/zip'
import type { ActionsOf } from './actions'
import { plainPath } from './fileTree'
import { Refusal } from './refusal'
import type { SimulatedServer } from './server'

export const fileActions: ActionsOf<FileActions> = {
  server_filetree({ server, root, levels, expand }, { agent }) {
    const { files } = agent.server(server)
    // An empty or absent root skips this check and lists the whole tree.
    if (root && !files.isFolder(root)) throw new Refusal('file-error', `There is no folder "${root}"`)
    const { separator } = agent.host
    return {
      parameters: { filetree: files.list({ root, levels, expand, separator, form: agent.listingForm }) },
    }
  },

  server_filetree_summary: ({ server, root }, { agent }) => ({
    parameters: { total_size: agent.server(server).files.size(root) },
  }),

  read_file: ({ server, filepath }, { agent }) => ({
    parameters: { contents: read(agent.server(server), filepath).toString('base64') },
  }),

  write_file({ server, filepath, content }, { agent }) {
    agent.server(server).files.write(filepath, Buffer.from(content, 'base64'))
  },

  delete_file({ server, filepath }, { agent }) {
    if (!agent.server(server).files.remove(filepath)) throw noSuchFile(filepath)
  },

  move_file({ server, filepath, new_filepath }, { agent }) {
    if (!agent.server(server).files.move(filepath, new_filepath)) throw noSuchFile(filepath)
  },

  async file_zip({ server, filepath }, { agent }) {
    const { files } = agent.server(server)
    if (!files.isFolder(filepath)) throw noSuchFile(filepath)
    await agent.work()
    const folder = plainPath(filepath, agent.host.separator)
    // Names in the archive are relative to the folder: for `profiles`, `profiles/logs/today.log`
    // loses 9 characters and becomes `logs/today.log`.
    const packed = files
      .files(folder)
      .map(path => [path.slice(folder.length + 1), files.read(path)!] as const)
    files.write(`${folder}.zip`, packZip(new Map(packed)))
  },

  async file_unzip({ server, filepath }, { agent }) {
    const { files } = agent.server(server)
    const archive = plainPath(filepath, agent.host.separator)
    const unpacked = unpackZip(read(agent.server(server), archive))
    await agent.work()
    // Keeps the slash: `mods/a.zip` gives `mods/`, and an archive at the top gives an empty
    // prefix, since -1 + 1 is 0.
    const folder = archive.slice(0, archive.lastIndexOf('/') + 1)
    for (const [path, bytes] of unpacked) files.write(folder + path, bytes)
  },

  file_download({ server, filepath }, { agent }) {
    // Read now, so a missing file is refused before a token exists, and a later write to the path
    // doesn't change what is offered.
    const bytes = read(agent.server(server), filepath)
    return { parameters: { token: agent.transfers.offer(() => bytes) } }
  },

  file_upload({ server, filepath }, { agent }) {
    const { files } = agent.server(server)
    return { parameters: { token: agent.transfers.expect(bytes => files.write(filepath, bytes)) } }
  },
}

function read(server: SimulatedServer, path: string): Buffer {
  const bytes = server.files.read(path)
  // An empty file passes, as a Buffer of length 0 is truthy; a folder has no bytes and is refused.
  if (!bytes) throw noSuchFile(path)
  return bytes
}

function noSuchFile(path: string) {
  return new Refusal('file-error', `There is no file "${path}"`)
}
