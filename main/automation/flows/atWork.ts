// Which flows are at work, here and along the way that led here. None of them may be started by its own doing.
import { AsyncLocalStorage } from 'node:async_hooks'
import { withAutomationSuppressed } from '../../db/automation.ts'

const atWork = new Set<string>()
const chain = new AsyncLocalStorage<readonly string[]>()

/** Goes along with what a flow asks of the workspace's own API. */
export const FLOWS_HEADER = 'x-ombrix-flows'
export const sayFlowsAtWork = (): string => (chain.getStore() ?? []).join(' ')

export const isFlowAtWork = (id: string): boolean => atWork.has(id)
/** This work was started by that flow, however long ago it ended. */
export const isStartedBy = (id: string): boolean => chain.getStore()?.includes(id) ?? false

/** What the work writes starts no flows. */
export async function asFlow<T>(id: string, work: () => Promise<T>): Promise<T> {
  atWork.add(id)
  try {
    return await chain.run([...(chain.getStore() ?? []), id], () => withAutomationSuppressed(work))
  } finally {
    atWork.delete(id)
  }
}

/** For requests that came with `FLOWS_HEADER`: they count as the work of those flows. */
export function asWorkOfFlows<T>(header: unknown, work: () => Promise<T>): Promise<T> {
  const ids = typeof header === 'string' ? header.split(' ').filter(Boolean) : []
  return ids.length ? chain.run(ids, () => withAutomationSuppressed(work)) : work()
}
