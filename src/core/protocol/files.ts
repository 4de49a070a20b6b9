import type { ServerId } from './servers'

/** A folder is an object, whatever else stands for a file. Read it with `readListing` of `serverFiles.ts`. */
interface FileTreeListing {
  [name: string]: unknown
}

/** Paths are relative to the server's folder, with the separator of the host. */
export interface FileActions {
  server_filetree: {
    /** `levels` 1 lists the direct entries alone; `expand` adds kind, size and time of every file. */
    send: { server: ServerId; root?: string; levels?: number; expand?: boolean }
    reply: { parameters?: { filetree?: FileTreeListing } }
  }
  server_filetree_summary: {
    send: { server: ServerId; root: string }
    reply: { parameters?: { total_size?: number } }
  }
  /** The whole file, in Base64. */
  read_file: {
    send: { server: ServerId; filepath: string }
    reply: { parameters?: { contents?: string } }
  }
  /** `content` is Base64. Makes the folder when it is missing. */
  write_file: { send: { server: ServerId; filepath: string; content: string }; reply: unknown }
  /** Removes a folder with all that it holds. */
  delete_file: { send: { server: ServerId; filepath: string }; reply: unknown }
  move_file: { send: { server: ServerId; filepath: string; new_filepath: string }; reply: unknown }
  /** Packs a folder into an archive beside it. */
  file_zip: { send: { server: ServerId; filepath: string }; reply: unknown }
  /** Unpacks an archive into the folder that holds it. */
  file_unzip: { send: { server: ServerId; filepath: string }; reply: unknown }
  /** The token is good for one request to "/download". */
  file_download: {
    send: { server: ServerId; filepath: string }
    reply: { parameters?: { token?: string } }
  }
  /** The token is good for one request to "/upload". */
  file_upload: {
    send: { server: ServerId; filepath: string }
    reply: { parameters?: { token?: string } }
  }
}
