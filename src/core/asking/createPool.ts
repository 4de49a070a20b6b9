/** Runs what it is given in that order, a few at a time. */
export function createPool(limit: number) {
  const waiting: (() => void)[] = []
  let running = 0
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (running < limit) running++
    else await new Promise<void>(begin => waiting.push(begin))
    try {
      return await task()
    } finally {
      const begin = waiting.shift()
      if (begin) begin()
      else running--
    }
  }
}
