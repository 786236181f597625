// While set, nothing of the personal scope leaves this device or comes to it. Organisations and shared desks go on.
import { readStored, writeStored } from '../storeKit/stored.ts'

const key = 'zv.sync.keepLocal'
export const isKeptLocal = () => readStored(key) === true
const listeners = new Set<() => void>()
export function keepLocal(on: boolean): void {
  writeStored(key, on)
  for (const run of listeners) run()
}
export function onKeepLocal(run: () => void): () => void {
  listeners.add(run)
  return () => listeners.delete(run)
}
