/** Answers a channel with a file: the page gets it as a `File` whose content stays on the disk until it is released. */
export class DiskFile {
  constructor(readonly path: string) {}
}
