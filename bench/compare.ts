/** Does its work once. When it returns `ms`, that counts in place of the time it took. */
type Work = () => unknown
export type Contenders = Record<string, Work>

/** What `peers/KERNEL.js` exports: for an input the libraries that do the same work. Empty when none are installed. */
// oxlint-disable-next-line typescript/no-explicit-any -- each kernel hands its own input to its own peers
export type Peers = Partial<Record<string, (...input: any[]) => Contenders>>

interface Contest {
  /** What no program can do without, such as one copy of the bytes. Ratios refer to the first. */
  floor: Contenders
  ours: Contenders
  peers?: Contenders
  rounds?: number
}

const WARM_UP_ROUNDS = 2
const WARM_UP_MS = 80 // the browser compiles beside the work, and again when the work turns out otherwise than it began
const SHORTEST_MS = 8 // quicker work is repeated, or the clock would measure itself

/**
 * Prints the median time of each contender and its ratio to the floor and to the best peer. They take turns within each
 * round, and ratios are formed within it, so that a busy machine slows all of them alike.
 */
export async function compare(title: string, { floor, ours, peers = {}, rounds = 7 }: Contest) {
  const contenders = Object.entries({ ...floor, ...ours, ...peers }).map(([name, work]) => ({
    name,
    work,
    times: [] as number[],
  }))
  for (let round = -WARM_UP_ROUNDS; round < rounds; round++) {
    for (let turn = 0; turn < contenders.length; turn++) {
      const contender = contenders[(turn + Math.max(round, 0)) % contenders.length]!
      const time = await timeOf(contender.work, round < 0 ? WARM_UP_MS : SHORTEST_MS)
      if (round >= 0) contender.times.push(time)
    }
  }

  const [lowest] = contenders
  const best = contenders
    .filter(({ name }) => name in peers)
    .toSorted((a, b) => median(a.times) - median(b.times))
    .at(0)
  const ratio = (times: number[], other = lowest!) =>
    median(times.map((time, round) => time / other.times[round]!)).toFixed(2)
  const row = (cells: string[]) =>
    console.log(
      cells[0]!.padEnd(52) +
        cells
          .slice(1)
          .map((cell) => cell.padStart(13))
          .join(''),
    )
  row([`\n${title}`, ' median', '/ floor', ...(best ? ['/ best peer'] : [])])
  for (const { name, times } of contenders) {
    row([`  ${name}`, duration(median(times)), ratio(times), ...(best ? [ratio(times, best)] : [])])
  }
}

async function timeOf(work: Work, least: number): Promise<number> {
  ;(globalThis as { gc?: () => void }).gc?.()
  let total = 0
  let count = 0
  while (total < least && count < 10_000) {
    const start = performance.now()
    let result = work()
    if (result instanceof Promise) result = await result
    const elapsed = performance.now() - start
    total += isMeasured(result) ? result.ms : elapsed
    count++
  }
  return total / count
}

const isMeasured = (result: unknown): result is { ms: number } =>
  typeof result === 'object' && result !== null && 'ms' in result

/** Only the time for which the page can do nothing else, when the rest happens in a worker. */
export const holdingUpThePage = (work: () => Promise<unknown>) => async () => {
  const start = performance.now()
  const result = work()
  const ms = performance.now() - start
  await result
  return { ms }
}

function median(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b)
  const middle = sorted.length >> 1
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

function duration(ms: number): string {
  if (ms >= 100) return `${ms.toFixed(0)} ms`
  return ms >= 1 ? `${ms.toFixed(2)} ms` : `${(ms * 1000).toFixed(1)} µs`
}
