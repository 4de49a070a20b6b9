import { createHash } from 'node:crypto'
import type { Release } from '../../src/main/updates/feed'
import type { OutsideServices } from '../outside'

/** Puts a release into the update feed: what the feed says of the archive is true. */
export function publishRelease(
  outside: OutsideServices,
  version: string,
  archive: Buffer,
  platform: NodeJS.Platform = process.platform,
): Release {
  const file = {
    name: `velmora-manager-${version}-${platform}-${process.arch}.zip`,
    size: archive.length,
    sha512: createHash('sha512').update(archive).digest('hex'),
  }
  const release = { version, files: [file] }
  const feed = `GET /manager/latest/${platform}`
  outside.replies[`${feed}/release.json`] = { body: release }
  outside.replies[`${feed}/${file.name}`] = { body: archive }
  return release
}
