/** Says what a step of a run is doing, and how far that is in percent. */
export type Tell = (text: string, progress?: number) => void
