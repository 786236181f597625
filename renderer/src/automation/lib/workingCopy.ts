// What a person changes in a builder: on the screen at once, stored at a pause, when the field is left and when it goes away. What comes
// back from the core never takes away what was typed meanwhile.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useUnmountFlush } from '../../lib/drafts.ts'
import { SavePause } from '../../lib/savePause.ts'
import { messageOf } from './recordStore.ts'

const RETRY_MS = 3000

export class WorkingCopy<T extends object> {
  /** Sends the changed fields; the newest drawing's function. */
  save: (patch: Partial<T>) => Promise<unknown>
  #shown: { value: T; error: string | null }
  /** Each field as the core has it, as JSON. */
  readonly #known = new Map<keyof T, string>()
  /** What was sent and may still come back, field by field. */
  readonly #sent = new Map<keyof T, Set<string>>()
  readonly #watchers = new Set<() => void>()
  readonly #pause = new SavePause(() => this.flush())
  #queue: Promise<boolean> = Promise.resolve(true)

  constructor(stored: T, save: (patch: Partial<T>) => Promise<unknown>) {
    this.save = save
    this.#shown = { value: stored, error: null }
    for (const key of this.#keys()) this.#known.set(key, JSON.stringify(stored[key]))
  }

  readonly shown = () => this.#shown
  readonly watch = (run: () => void) => {
    this.#watchers.add(run)
    return () => void this.#watchers.delete(run)
  }

  readonly change = (patch: Partial<T>): void => {
    this.#show({ ...this.#shown, value: { ...this.#shown.value, ...patch } })
    this.#pause.touch()
  }

  /** For choices: nothing more is coming. */
  readonly commit = (patch: Partial<T>): Promise<boolean> => {
    this.change(patch)
    return this.flush()
  }

  /** True when everything is stored. */
  readonly flush = (): Promise<boolean> => {
    this.#pause.clear()
    this.#queue = this.#queue.then(() => this.#write())
    return this.#queue
  }

  /** The record as it is stored now. */
  take(stored: T): void {
    const adopted: Partial<T> = {}
    for (const key of this.#keys()) {
      const text = JSON.stringify(stored[key])
      const sent = this.#sent.get(key)
      // Those sent before it are settled; it may still come back from a list that was read earlier.
      if (text === this.#known.get(key)) this.#sent.set(key, new Set([text]))
      else if (!sent?.has(text) && !this.#isChanged(key)) {
        sent?.clear()
        this.#known.set(key, text)
        adopted[key] = stored[key]
      }
    }
    if (Object.keys(adopted).length) this.#show({ ...this.#shown, value: { ...this.#shown.value, ...adopted } })
  }

  #keys = () => Object.keys(this.#shown.value) as (keyof T)[]
  #isChanged = (key: keyof T) => JSON.stringify(this.#shown.value[key]) !== this.#known.get(key)

  #show(next: { value: T; error: string | null }) {
    this.#shown = next
    for (const run of [...this.#watchers]) run()
  }

  async #write(): Promise<boolean> {
    const keys = this.#keys().filter(this.#isChanged)
    if (!keys.length) return true
    const before = new Map(this.#known)
    const patch: Partial<T> = {}
    for (const key of keys) {
      const text = JSON.stringify(this.#shown.value[key])
      patch[key] = this.#shown.value[key]
      this.#known.set(key, text)
      this.#sent.set(key, (this.#sent.get(key) ?? new Set()).add(text))
    }
    try {
      await this.save(patch)
      if (this.#shown.error) this.#show({ ...this.#shown, error: null })
      return true
    } catch (error) {
      for (const key of keys) this.#known.set(key, before.get(key) ?? '')
      this.#show({ ...this.#shown, error: messageOf(error) })
      if (this.#watchers.size) this.#pause.retry(RETRY_MS)
      return false
    }
  }
}

/** Those on the screen, by name. */
const open = new Map<string, unknown>()

/** Changes a record where it is being built, or where it is stored when nobody has it open. */
export async function editRecord<T extends object>(
  name: string,
  stored: () => T | undefined,
  save: (patch: Partial<T>) => Promise<unknown>,
  change: (now: T) => Partial<T>,
): Promise<void> {
  const copy = open.get(name) as WorkingCopy<T> | undefined
  const now = copy ? copy.shown().value : stored()
  if (!now) throw new Error('It no longer exists.')
  if (!copy) await save(change(now))
  else if (!(await copy.commit(change(now)))) throw new Error(copy.shown().error ?? 'It could not be saved.')
}

/** For a component that is made anew for each record. `name` is unique in the window. */
export function useWorkingCopy<T extends object>(name: string, stored: T, save: (patch: Partial<T>) => Promise<unknown>) {
  const [copy] = useState(() => new WorkingCopy(stored, save))
  copy.save = save
  const text = JSON.stringify(stored)
  useEffect(() => copy.take(JSON.parse(text) as T), [copy, text])
  useUnmountFlush(name, copy.flush)
  useEffect(() => {
    open.set(name, copy)
    return () => void (open.get(name) === copy && open.delete(name))
  }, [name, copy])
  const { value, error } = useSyncExternalStore(copy.watch, copy.shown)
  return { value, error, change: copy.change, commit: copy.commit, flush: copy.flush }
}
