// What each wire is doing now, and the way to have one run. Whoever runs wires provides the runner.
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { useWidgetLinkStore } from './wires.ts'

interface WireStatus {
  running: Readonly<Record<string, true>>
  errors: Readonly<Record<string, string>>
  /** When something last went through, for the pulse along the wire. */
  pulses: Readonly<Record<string, number>>
  setRunning(id: string, on: boolean): void
  setError(id: string, error: string | null): void
  pulseWire(id: string): void
  /** It went through: the wire keeps the time, and its last error is over. */
  markRan(id: string): void
}

const without = <T>(map: Readonly<Record<string, T>>, id: string) => Object.fromEntries(Object.entries(map).filter(([key]) => key !== id))

export const useWireRunStatusStore = createWindowStore<WireStatus>((set) => ({
  running: {},
  errors: {},
  pulses: {},
  setRunning: (id, on) => set(({ running }) => ({ running: on ? { ...running, [id]: true } : without(running, id) })),
  setError: (id, error) => set(({ errors }) => ({ errors: error ? { ...errors, [id]: error } : without(errors, id) })),
  pulseWire: (id) => set(({ pulses }) => ({ pulses: { ...pulses, [id]: Date.now() } })),
  markRan(id) {
    set(({ errors }) => ({ errors: without(errors, id) }))
    useWidgetLinkStore
      .getState()
      .update(id, { lastRunAt: Date.now(), lastError: null })
      .catch((error: unknown) => console.warn('[wires] the run was not noted', error))
  },
}))

type Runner = (wireId: string) => Promise<unknown>
let runner: Runner | null = null
export function provideWireRunner(next: Runner | null) {
  runner = next
}

/** Runs it at once, whether it is switched on or not. */
export async function runWireNow(id: string): Promise<void> {
  const { setRunning, setError } = useWireRunStatusStore.getState()
  setError(id, null)
  setRunning(id, true)
  try {
    if (!runner) throw new Error('Wires are still starting. Try again in a moment.')
    await runner(id)
  } catch (error) {
    setError(id, error instanceof Error ? error.message : String(error))
  } finally {
    setRunning(id, false)
  }
}
