// What a started application uses: its core, the browser, and all that these have started.
import { readdirSync, readFileSync } from 'node:fs'

const statusOf = (pid: number) => readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? []

/** Adds up a figure of the core and of all processes that it has started, and these in turn. */
export function sumOfProcesses(core: number, read: (pid: number) => number): number {
  const parents = new Map<number, number>()
  for (const pid of readdirSync('/proc').map(Number).filter(Boolean)) {
    try {
      parents.set(pid, Number(statusOf(pid)[1]))
    } catch {
      // Gone in the meantime.
    }
  }
  const belongs = (pid: number | undefined): boolean => pid !== undefined && (pid === core || belongs(parents.get(pid)))
  let sum = 0
  for (const pid of parents.keys()) {
    if (!belongs(pid)) continue
    try {
      sum += read(pid)
    } catch {
      // As above.
    }
  }
  return sum
}

/** Processor time in clock ticks of 10 ms. */
export const ticksOf = (pid: number) => Number(statusOf(pid)[11]) + Number(statusOf(pid)[12])
/** Memory in MB. What several processes share counts for each with its part. */
const partOf = (pid: number, part: string) =>
  Number(new RegExp(`^${part}:\\s+(\\d+)`, 'm').exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1]) / 1024
export const memoryOf = (pid: number) => partOf(pid, 'Pss')
/** Without the program files' pages, which the system can drop and read again: what its own monitor shows. */
export const ownMemoryOf = (pid: number) => partOf(pid, 'Pss_Anon') + partOf(pid, 'Pss_Shmem')

/** In percent of one core, over this time. */
export async function processorShare(core: number, seconds: number): Promise<number> {
  const before = sumOfProcesses(core, ticksOf)
  await new Promise((done) => setTimeout(done, seconds * 1000))
  return (sumOfProcesses(core, ticksOf) - before) / seconds
}
