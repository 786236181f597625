// The native library that runs models, loaded when the first one is needed.
import { availableParallelism } from 'node:os'
import type { Llama } from 'node-llama-cpp'

/**
 * Two cores stay free: with all of them the threads wait for each other as soon as anything else runs, and a short answer takes
 * seconds. OMBRIX_MODEL_THREADS sets another number, for computers that are shared.
 */
function threads(): number {
  const chosen = Number(process.env.OMBRIX_MODEL_THREADS)
  return chosen >= 1 ? Math.floor(chosen) : Math.max(1, availableParallelism() - 2)
}

async function start(gpu: 'auto' | false): Promise<Llama> {
  const { getLlama } = await import('node-llama-cpp')
  return getLlama({
    gpu,
    build: 'never',
    usePrebuiltBinaries: true,
    progressLogs: false,
    // Its own name for "error", which the package exports only as a value.
    logLevel: 'error' as never,
    maxThreads: threads(),
  })
}

const started = new Map<'auto' | false, Promise<Llama>>()
/** One for all models: it takes longer to start than a small model to load. */
export function startRuntime(gpu: 'auto' | false): Promise<Llama> {
  const running =
    started.get(gpu) ??
    start(gpu).catch((error) => {
      started.delete(gpu)
      throw error
    })
  started.set(gpu, running)
  return running
}
export async function endRuntimes(): Promise<void> {
  const running = await Promise.all(started.values())
  started.clear()
  await release(...running)
}

/** What cannot be given back is gone with the process. */
export async function release(...things: ({ dispose(): Promise<void> } | null | undefined)[]): Promise<void> {
  for (const thing of things) await thing?.dispose().catch(() => {})
}
