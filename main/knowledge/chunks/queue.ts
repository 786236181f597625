// The one queue through which the index of passages is written: in short slices, so that the core stays free for the window.
import { setTimeout as pause } from 'node:timers/promises'
import { databaseIsOpen, getDb, onDatabaseClose } from '../../db/database.ts'
import { inTransaction, sql } from '../../db/statements.ts'
import type { Steps } from './store.ts'

/** Typing is saved many times a second; the source is read once it rests this long. */
const REST_MS = 400
/** What a slice has written is sorted into the index at its end, which takes twice as long again. */
const SLICE_MS = 1
/** Between slices, so that a long sweep leaves half the time to others. */
const BREAK_MS = 3
/**
 * Each slice leaves a small part of the index behind, and parts are joined into larger ones. The database would do that whenever many
 * have gathered, all at once, and hold the core for long: so much of it goes with every slice instead.
 */
const JOINED_PAGES = 16
/** So often the log of writes goes into the database itself: left to grow, it would hold the core for long at once. */
const SLICES_PER_CHECKPOINT = 4

export type Work = () => Steps<unknown>
let waiting = new Map<string, Work>()
let timer: NodeJS.Timeout | null = null
let line: Promise<unknown> = Promise.resolve()
let opening = 0

// Work that goes on after the end would open the database again.
onDatabaseClose(() => {
  opening++
  waiting = new Map()
  if (timer) clearTimeout(timer)
  timer = null
})

/** Numbers of the program arrive as fractions, which this table refuses. */
const tellIndex = (what: string, number: number) =>
  sql(`INSERT INTO zv_chunks_fts (zv_chunks_fts, rank) VALUES ('${what}', ${number})`).run()
let told = -1
function joinByHand(): void {
  if (told === opening) return
  told = opening
  tellIndex('automerge', 0)
}

/** Works through the steps one slice at a time, each slice as one write. Only one such work runs at any moment. */
export function inSlices(steps: () => Iterator<unknown>): Promise<void> {
  const own = opening
  const run = async () => {
    const work = steps()
    let slices = 0
    if (own === opening) joinByHand()
    while (own === opening) {
      const isDone = inTransaction(() => {
        const end = performance.now() + SLICE_MS
        let isDone = false
        while (!isDone && performance.now() < end) isDone = work.next().done === true
        tellIndex('merge', JOINED_PAGES)
        return isDone
      })
      if (isDone) return
      await pause(BREAK_MS)
      if (own !== opening || ++slices % SLICES_PER_CHECKPOINT) continue
      getDb().pragma('wal_checkpoint(PASSIVE)')
      await pause(BREAK_MS)
    }
  }
  const result = line.then(run)
  line = result.catch(() => {})
  return result
}

/** A source that cannot be read leaves the others alone, and keeps the passages it had. */
export function* attempt(name: string, work: Work): Steps<boolean> {
  try {
    const steps = work()
    for (;;) {
      const { done, value } = inTransaction(() => steps.next())
      if (done) return value === true
      yield
    }
  } catch (error) {
    console.error(`[chunk-index] ${name} could not be read:`, error)
    return false
  }
}

/** Does the work soon; asked again before that, it is done once. */
export function soon(name: string, work: Work): void {
  // The last notices come after the end.
  if (!databaseIsOpen()) return
  waiting.delete(name)
  waiting.set(name, work)
  timer ??= setTimeout(() => {
    timer = null
    const jobs = waiting
    waiting = new Map()
    void inSlices(function* () {
      for (const [name, work] of jobs) {
        yield* attempt(name, work)
        yield
      }
    }).catch((error) => console.error('[chunk-index] the index could not be written:', error))
  }, REST_MS).unref()
}

/** For tests: when everything asked for so far is written. */
export async function indexIsWritten(): Promise<void> {
  // What just changed is told in the next turn.
  do await pause(REST_MS / 4)
  while (timer)
  await line
}
