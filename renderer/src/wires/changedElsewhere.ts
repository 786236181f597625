// What has changed while its desk was closed, until the desk is opened and its wires run: also after a restart.
import { isObject } from '../../../shared/records/common.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import type { Path } from '../lib/stores/origins.ts'

const KEY = 'zv.wires.changedElsewhere'
/** Most desks have no wires, and theirs stay here. */
const MOST_REMEMBERED = 300

interface Remembered {
  id: string
  path: string[]
}
function readRemembered(): Remembered[] {
  const stored = readStored(KEY)
  return (Array.isArray(stored) ? stored : []).flatMap((one) =>
    isObject(one) && typeof one.id === 'string' && Array.isArray(one.path) ? [{ id: one.id, path: one.path.map(String) }] : [],
  )
}

/** By the id of the widget, or of the desk whose tasks have changed. */
export class ChangedElsewhere {
  readonly #known = new Map<string, Path>(readRemembered().map(({ id, path }) => [id, new Set(path)]))

  get(id: string): Path | undefined {
    return this.#known.get(id)
  }
  set(id: string, path: Path): void {
    const isNew = !this.#known.has(id)
    this.#known.set(id, path)
    if (isNew) this.#remember(id, [{ id, path: [...path] }])
  }
  delete(id: string): void {
    if (this.#known.delete(id)) this.#remember(id, [])
  }
  /** Another window remembers its own. */
  #remember(id: string, now: readonly Remembered[]): void {
    writeStored(KEY, [...readRemembered().filter((one) => one.id !== id), ...now].slice(-MOST_REMEMBERED))
  }
}
