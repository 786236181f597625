// One line of the benchmark report.
export interface Row {
  name: string
  value: number
  unit: string
  /** At most this much is wanted. */
  target?: number
  /** What holds it up, said when it takes longer than wanted. */
  hold?: string
  /** The same work done by a comparable package in the same run. */
  peer?: Peer | readonly Peer[]
}
export interface Peer {
  name: string
  value: number
}
/** Each `*.bench.ts` exports these two. */
export interface Benchmark {
  title: string
  run(): Promise<Row[]>
}
/** The middle value of `times` runs of `work`, in milliseconds. */
export async function median(times: number, work: () => unknown): Promise<number> {
  const taken: number[] = []
  for (let k = 0; k < times; k++) {
    const start = performance.now()
    await work()
    taken.push(performance.now() - start)
  }
  return taken.sort((a, b) => a - b)[Math.floor(times / 2)] ?? 0
}
