// Runs the steps of the start. One that fails or is missing is logged, and the others go on: a service that is broken
// must never leave a process without a window.
import type { Step } from './sequence.ts'

type Module = Record<string, unknown>
export type Modules = Record<string, () => Promise<unknown>>
const files = import.meta.glob('../**/*.start.ts') as Modules

export async function runStep({ file, run }: Step, modules: Modules = files): Promise<boolean> {
  const load = modules[`../${file}.start.ts`]
  if (!load) return false
  try {
    const step = ((await load()) as Module)[run]
    if (typeof step !== 'function') throw new Error(`${file}.start.ts has no ${run}`)
    await step()
    return true
  } catch (error) {
    console.error(`[start] ${run} failed:`, error)
    return false
  }
}

/** Steps without a time run one after another; the answer names those that are not there yet. */
export async function runNow(steps: readonly Step[], modules: Modules = files): Promise<void> {
  for (const step of steps) if (step.after === undefined) await runStep(step, modules)
}

/** Arms the steps that have a time. The answer ends them all. */
export function runLater(steps: readonly Step[], modules: Modules = files): () => void {
  const timers = new Set<NodeJS.Timeout>()
  for (const step of steps) {
    if (step.after === undefined) continue
    const first = setTimeout(() => {
      timers.delete(first)
      void runStep(step, modules)
      if (!step.every) return
      const again = setInterval(() => void runStep(step, modules), step.every)
      if (step.idle) again.unref()
      timers.add(again)
    }, step.after)
    if (step.idle) first.unref()
    timers.add(first)
  }
  return () => {
    for (const timer of timers) clearTimeout(timer)
    timers.clear()
  }
}

/** One line for the log, so that nobody searches for a service that is simply not there. */
export function missingSteps(steps: readonly Step[], modules: Modules = files): string[] {
  return [...new Set(steps.filter(({ file }) => !modules[`../${file}.start.ts`]).map(({ run }) => run))]
}
