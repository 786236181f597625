// Runs the steps of the start. One that fails or is missing is logged, and the others go on: a service that is broken
// must never leave a process without a window.
import type { Step } from './sequence.ts'

type Module = Record<string, unknown>
export type Modules = Record<string, () => Promise<unknown>>
const files = import.meta.glob('../**/*.start.ts') as Modules

export interface Services {
  /** Steps without a time run one after another. */
  runNow(steps: readonly Step[]): Promise<void>
  /** Arms the steps that have a time. */
  runLater(steps: readonly Step[]): void
  /** Ends all timers, and every service whose step gave a way to end it. */
  end(): void
}

export function keepServices(modules: Modules = files): Services {
  const timers = new Set<NodeJS.Timeout>()
  const ends = new Set<() => unknown>()
  let ended = false

  async function run({ file, run }: Step): Promise<void> {
    const load = modules[`../${file}.start.ts`]
    if (!load) return
    try {
      const step = ((await load()) as Module)[run]
      if (typeof step !== 'function') throw new Error(`${file}.start.ts has no ${run}`)
      if (ended) return
      const end: unknown = await step()
      if (typeof end !== 'function') return
      if (ended) end()
      else ends.add(end as () => unknown)
    } catch (error) {
      console.error(`[start] ${run} failed:`, error)
    }
  }

  return {
    async runNow(steps) {
      for (const step of steps) if (step.after === undefined) await run(step)
    },
    runLater(steps) {
      for (const step of steps) {
        if (step.after === undefined || ended) continue
        const first = setTimeout(() => {
          timers.delete(first)
          void run(step)
          if (!step.every) return
          const again = setInterval(() => void run(step), step.every)
          if (step.idle) again.unref()
          timers.add(again)
        }, step.after)
        if (step.idle) first.unref()
        timers.add(first)
      }
    },
    end() {
      ended = true
      for (const timer of timers) clearTimeout(timer)
      for (const end of ends) {
        try {
          end()
        } catch (error) {
          console.error('[quit]', error)
        }
      }
    },
  }
}

/** For one line in the log, so that nobody searches for a service that is simply not there. */
export function missingSteps(steps: readonly Step[], modules: Modules = files): string[] {
  return [...new Set(steps.filter(({ file }) => !modules[`../${file}.start.ts`]).map(({ run }) => run))]
}
