// Start, second starts and the end of the application. Quitting waits for whoever still saves, then ends the browser.
import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Identity, Life, Remove } from './contract.ts'
import { type Place, takePlace } from './place.ts'

interface Steps {
  /** Starts what can run beside the core's own start. */
  start(identity: Identity): Promise<void>
  ready(): Promise<void>
  /** The pages save; then everything of the layer ends. */
  flush(): Promise<void>
  end(): Promise<void>
  /** For a user who started the application from a menu and sees no terminal. */
  tell(why: string): Promise<unknown>
  exit(code: number): void
}
type Arrival = { items: readonly string[]; from: 'start' | 'second-start' | 'system' }

const LONGEST_HOLD = 10_000

export interface LifeKeeper extends Life {
  tellNoWindows(): void
  tellProcessGone(gone: Parameters<Parameters<Life['onProcessGone']>[0]>[0]): void
}

export function keepLife(steps: Steps): LifeKeeper {
  const quitters = new Set<() => unknown>()
  const none = new Set<() => void>()
  const wake = new Set<() => void>()
  const lost = new Set<Parameters<Life['onProcessGone']>[0]>()
  const takers = new Set<Parameters<Life['onArrival']>[0]>()
  let kept: Arrival[] = []
  let place: Place | null = null
  let quitting: Promise<void> | null = null

  const add = <T>(set: Set<T>, run: T): Remove => {
    set.add(run)
    return () => set.delete(run)
  }
  function arrive(arrival: Arrival) {
    if (!arrival.items.length && arrival.from === 'start') return
    if (!takers.size) kept.push(arrival)
    for (const take of takers) take(arrival.items, arrival.from)
  }

  async function end(): Promise<void> {
    place?.close()
    await steps.flush().catch(() => {})
    // Whoever came later may lean on what began earlier, such as the database.
    for (const run of [...quitters].reverse()) {
      try {
        // One that never comes to an end would keep the place from every later start.
        await Promise.race([run(), new Promise((done) => setTimeout(done, LONGEST_HOLD))])
      } catch (error) {
        console.error('[quit]', error)
      }
    }
    await steps.end().catch((error) => console.error('[quit]', error))
    place?.leave()
  }
  const never = () => new Promise<never>(() => {})
  async function giveUp(error: unknown, expected = false): Promise<never> {
    // What fails because the application is ending is no failure.
    if (quitting) return never()
    const why = error instanceof Error ? error.message : String(error)
    console.error(expected ? why : error)
    quitting = Promise.all([end(), steps.tell(why).catch(() => {})]).then(() => steps.exit(1))
    return never()
  }
  /** Whoever starts the application goes no further once it ends, be it by a signal. */
  async function orGiveUp<T>(step: () => Promise<T>): Promise<T> {
    // What the layer itself misses it says in whole sentences.
    const done = await step().catch((error) => giveUp(error, true))
    return quitting ? never() : done
  }
  function quit() {
    quitting ??= end().then(() => steps.exit(0))
  }

  // A timer that fires much too late has slept with the computer.
  let seen = Date.now()
  const pulse = setInterval(() => {
    const now = Date.now()
    if (now - seen > 60_000) for (const run of wake) run()
    seen = now
  }, 10_000)
  pulse.unref()

  return {
    async begin(identity) {
      // The first instance may stand in another folder.
      const own = process.argv.slice(2).map((item) => (existsSync(item) ? resolve(item) : item))
      place = await orGiveUp(() => takePlace(identity.dataFolder, own, (items) => arrive({ items, from: 'second-start' })))
      if (!place) return 'second'
      arrive({ items: own, from: 'start' })
      for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, quit)
      await orGiveUp(() => steps.start(identity))
      return 'first'
    },
    ready: () => orGiveUp(steps.ready),
    onArrival(take) {
      const remove = add(takers, take)
      for (const { items, from } of kept) take(items, from)
      kept = []
      return remove
    },
    onQuit: (before) => add(quitters, before),
    onNoWindows: (run) => add(none, run),
    // Only a bundle of its own hears from the system that it was called up again.
    onReopen: () => () => {},
    onWake: (run) => add(wake, run),
    onProcessGone: (run) => add(lost, run),
    quit,
    giveUp: (error) => giveUp(error),
    async replaceAndRestart(installer) {
      const { spawn } = await import('node:child_process')
      const { access, constants } = await import('node:fs/promises')
      try {
        await access(installer, constants.X_OK)
      } catch {
        return { ok: false, error: 'The update could not be started, because its installer is missing.' }
      }
      quitting ??= end().then(() => {
        spawn(installer, [], { detached: true, stdio: 'ignore' }).unref()
        steps.exit(0)
      })
      return { ok: true }
    },
    tellNoWindows: () => {
      if (!quitting) for (const run of [...none]) run()
    },
    tellProcessGone: (gone) => {
      if (!quitting) for (const run of [...lost]) run(gone)
    },
  }
}
