/** So many of the last bytes shown are looked for again, to tell a file that grew from one that took its place. */
const SEAM_BYTES = 256

/** Remembers how much of a file was shown, while the whole of it is read again and again. */
export class GrowingFile {
  private shownBytes = 0
  private seam = new Uint8Array()
  /** Keeps the beginning of a character whose end is not written yet. */
  private decoder = new TextDecoder()
  private isLastLineOpen = false

  /** The lines shown so far, and after them what is new in the file. */
  continue(shown: readonly string[], file: Uint8Array): readonly string[] {
    if (!this.isContinuedBy(file)) this.startAnew()
    if (file.length === this.shownBytes) return shown

    const text = this.decoder.decode(file.subarray(this.shownBytes), { stream: true })
    this.shownBytes = file.length
    this.seam = file.slice(-SEAM_BYTES)

    const complete = this.isLastLineOpen ? shown.slice(0, -1) : shown
    const begun = this.isLastLineOpen ? shown.at(-1)! : ''
    const lines = (begun + text).split('\n')
    this.isLastLineOpen = lines.at(-1) !== ''
    return [...complete, ...(this.isLastLineOpen ? lines : lines.slice(0, -1))]
  }

  private isContinuedBy(file: Uint8Array) {
    const start = this.shownBytes - this.seam.length
    return file.length >= this.shownBytes && this.seam.every((byte, index) => byte === file[start + index])
  }

  private startAnew() {
    this.shownBytes = 0
    this.seam = new Uint8Array()
    this.decoder = new TextDecoder()
    this.isLastLineOpen = false
  }
}
