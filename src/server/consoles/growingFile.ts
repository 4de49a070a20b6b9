import { fromBase64 } from '@/core/values/base64'

/** So many of the last bytes shown are looked for again, to tell a file that grew from one that took its place. */
const SEAM_BYTES = 256

/** Remembers how much of a file was shown, while the whole of it is read again and again. */
export class GrowingFile {
  private shownBytes = 0
  private seam = new Uint8Array()
  /** Keeps the beginning of a character whose end is not written yet. */
  private decoder = new TextDecoder()
  private isLastLineOpen = false
  private wasRead = false
  /** More has come since it was first read, so somebody is still writing it. */
  hasGrown = false

  /** The lines shown so far, and after them what is new in the file, whose contents come as Base64. */
  continue(shown: readonly string[], contents: string): readonly string[] {
    // Only the seam and what follows it is decoded: logs have many megabytes.
    let end = bytesFrom(contents, this.shownBytes - this.seam.length)
    if (!this.seam.every((byte, index) => byte === end[index])) {
      this.startAnew()
      end = bytesFrom(contents, 0)
    }
    const added = end.subarray(this.seam.length)
    this.hasGrown ||= this.wasRead && added.length > 0
    this.wasRead = true
    if (!added.length) return shown

    const text = this.decoder.decode(added, { stream: true })
    this.shownBytes += added.length
    this.seam = end.slice(-SEAM_BYTES)

    const complete = this.isLastLineOpen ? shown.slice(0, -1) : shown
    const begun = this.isLastLineOpen ? shown.at(-1)! : ''
    const lines = (begun + text).split('\n')
    this.isLastLineOpen = lines.at(-1) !== ''
    return [...complete, ...(this.isLastLineOpen ? lines : lines.slice(0, -1))]
  }

  private startAnew() {
    this.shownBytes = 0
    this.seam = new Uint8Array()
    this.decoder = new TextDecoder()
    this.isLastLineOpen = false
  }
}

/** Four signs of Base64 stand for three bytes. */
function bytesFrom(base64: string, start: number) {
  const group = Math.floor(start / 3)
  return fromBase64(base64.slice(group * 4)).subarray(start - group * 3)
}
