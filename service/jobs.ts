// Work that is due at a time: rows, so that it outlives this process, and that one of several processes does each.
import type { Query } from './database.ts'

interface Job {
  id: string
  kind: string
  data: string
  tries: number
}
/** Gives the time of the next run, or null when it is done. */
export type JobRunner = (data: unknown) => Promise<number | null>
const LOOK_EVERY = 5000
/** A process that ends in the middle of a job leaves it to another after this time. */
const LEASE = 5 * 60_000
const MOST_TRIES = 5

export function makeJobs(query: Query) {
  const runners = new Map<string, JobRunner>()
  let ended = false
  let looking: Promise<void> | null = null

  async function take(): Promise<Job | undefined> {
    const now = Date.now()
    const [job] = await query<Job>(
      `update jobs set due_at = $1, tries = tries + 1 where id = (
         select id from jobs where due_at <= $2 and kind = any($3) order by due_at limit 1 for update skip locked) returning *`,
      [now + LEASE, now, [...runners.keys()]],
    )
    return job
  }
  async function run({ id, kind, data, tries }: Job) {
    let next: number | null = null
    let failed = false
    try {
      next = (await runners.get(kind)?.(JSON.parse(data))) ?? null
    } catch (error) {
      failed = true
      console.error(`[${kind}]`, (error as Error).message)
      // What runs for ever, under the name of its kind, is never given up.
      if (tries < MOST_TRIES || id === kind) next = Date.now() + 60_000 * 2 ** Math.min(tries, 6)
    }
    // What was put again meanwhile has no tries: it keeps the time it was given.
    if (next) await query('update jobs set due_at = $2, tries = $3 where id = $1 and tries > 0', [id, next, failed ? tries : 0])
    else await query('delete from jobs where id = $1 and tries > 0', [id])
  }
  async function lookThrough() {
    for (let job = await take(); job && !ended; job = await take()) await run(job)
  }
  function look() {
    if (ended || looking) return
    looking = lookThrough()
      .catch((error) => console.error('[jobs]', (error as Error).message))
      .finally(() => {
        looking = null
      })
  }
  const timer = setInterval(look, LOOK_EVERY)

  return {
    /** Who does the jobs of a kind. */
    serve: (kind: string, runner: JobRunner) => void runners.set(kind, runner),
    /** With a known id, the job gets this time and these data. */
    async put(kind: string, dueAt: number, data: unknown = null, id = `${kind}:${crypto.randomUUID()}`): Promise<void> {
      await query(
        `insert into jobs values ($1, $2, $3, $4, 0) on conflict (id) do update set due_at = excluded.due_at, data = excluded.data, tries = 0`,
        [id, kind, dueAt, JSON.stringify(data)],
      )
      if (dueAt <= Date.now()) look()
    },
    /** Runs on its own from now on; a job that is there keeps its time. */
    async keepGoing(kind: string, firstAt: number): Promise<void> {
      await query(`insert into jobs values ($1, $1, $2, 'null', 0) on conflict (id) do nothing`, [kind, firstAt])
    },
    drop: async (id: string) => void (await query('delete from jobs where id = $1', [id])),
    async stop() {
      ended = true
      clearInterval(timer)
      await looking
    },
  }
}
export type Jobs = ReturnType<typeof makeJobs>
