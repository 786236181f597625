// Work that a turn waits for only so long.
import type { PoolTiming } from '../../../shared/assistant/types.ts'

export const POOL_BUDGET_MS = 15_000
export const MAIL_POOL_BUDGET_MS = 800
export const PROBE_BUDGET_MS = 5000
const SLOW_TURN_MS = 3000

const messageOf = (fault: unknown) => (fault instanceof Error ? fault.message : String(fault))

/** The work's result, or the fallback when it fails or takes too long; a late result is not looked at. */
export async function pooled<T>(
  name: string,
  work: () => T | Promise<T>,
  fallback: T,
  budgetMs: number,
  timings: PoolTiming[],
): Promise<T> {
  const start = Date.now()
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<'late'>((done) => {
    timer = setTimeout(done, budgetMs, 'late')
  })
  try {
    const found = await Promise.race([
      Promise.resolve()
        .then(work)
        .then((result) => ({ result })),
      late,
    ])
    if (found === 'late') {
      console.warn(`[chat] pool ${name} exceeded ${budgetMs}ms — answering without it`)
      timings.push({ name, ms: budgetMs, cappedAt: budgetMs })
      return fallback
    }
    timings.push({ name, ms: Date.now() - start })
    return found.result
  } catch (fault) {
    console.warn(`[chat] pool ${name} failed — continuing without it:`, messageOf(fault))
    timings.push({ name, ms: Date.now() - start })
    return fallback
  } finally {
    clearTimeout(timer)
  }
}

export function logSlowRetrieval(totalMs: number, timings: readonly PoolTiming[]): void {
  if (totalMs < SLOW_TURN_MS || !timings.length) return
  const slowest = timings.toSorted((a, b) => b.ms - a.ms)
  const list = slowest.map(({ name, ms, cappedAt }) => `${name}=${ms}ms${cappedAt === undefined ? '' : ' (capped)'}`)
  console.warn(`[chat] slow retrieval ${totalMs}ms — ${list.join(' ')}`)
}
