/** The port that was asked for on the command line. Says what to do when another program has it. */
export function chosenPort(task: string, usual: number): number {
  const port = Number(process.argv[2] ?? usual)
  process.on('uncaughtException', cause => {
    const isTaken = (cause as NodeJS.ErrnoException).code === 'EADDRINUSE'
    console.error(
      isTaken ? `Another program uses port ${port}. Choose one: npm run ${task} -- ${port + 1}` : cause,
    )
    process.exit(1)
  })
  return port
}
