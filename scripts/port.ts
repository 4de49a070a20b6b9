import { StartFailure } from '../src/main/shell/startFailure'

/** The port that was asked for on the command line. */
export function chosenPort(usual: number): number {
  const [, , wanted = usual] = process.argv
  const port = Number(wanted)
  if (Number.isInteger(port) && port > 0 && port < 65_536) return port
  throw new StartFailure(`"${wanted}" is no port: choose a number up to 65535.`)
}
