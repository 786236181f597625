// Stores of the records that a person builds here: read when first shown, and again when anybody changes them.
import type { AutomationKind } from '../../../../shared/automation/changes.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore, type WindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { keepUnchanged } from '../../lib/storeKit/keepUnchanged.ts'
import { onOrgSwitch } from '../../lib/stores/organisations.ts'

interface Calls<T, Draft, Patch> {
  list(): Promise<T[]>
  create(draft: Draft): Promise<T>
  update(id: string, patch: Patch): Promise<T | null>
  delete(id: string): Promise<boolean>
}
export interface RecordActions<T, Draft, Patch> {
  loaded: boolean
  /** Why the list could not be read; what was there stays. */
  error: string | null
  load(): Promise<void>
  /** Rejects when it was not made; so do the others. */
  create(draft: Draft): Promise<T>
  update(id: string, patch: Patch): Promise<T | null>
  remove(id: string): Promise<void>
  /** The record as the core gave it back. */
  put(record: T | null): void
}
export type Records<Name extends string, T, Draft, Patch> = Readonly<Record<Name, T[]>> & RecordActions<T, Draft, Patch>

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** `name`: what the list is called in the store. */
export function recordStore<Name extends string, T extends { id: string }, Draft, Patch>(
  name: Name,
  kind: AutomationKind,
  calls: () => Calls<T, Draft, Patch>,
): WindowStore<Records<Name, T, Draft, Patch>> {
  type State = Records<Name, T, Draft, Patch>
  let asked = 0
  let isListening = false

  return createWindowStore<State>((set, get) => {
    const show = (records: T[], rest: Partial<RecordActions<T, Draft, Patch>> = {}) => set({ [name]: records, ...rest } as Partial<State>)
    const load = async () => {
      if (!isListening) {
        isListening = true
        api.flows.onAutomationChanged((changed) => changed === kind && void load())
        onOrgSwitch(load)
      }
      const own = ++asked
      try {
        const records = await calls().list()
        if (own === asked) show(keepUnchanged(get()[name], records), { loaded: true, error: null })
      } catch (error) {
        if (own === asked) set({ error: messageOf(error) } as Partial<State>)
      }
    }
    const put = (record: T | null) => {
      if (!record) return
      // An answer that was asked for before is older than this.
      asked++
      const others = get()[name]
      const isKnown = others.some(({ id }) => id === record.id)
      show(isKnown ? others.map((one) => (one.id === record.id ? record : one)) : [record, ...others])
    }
    const actions: RecordActions<T, Draft, Patch> = {
      loaded: false,
      error: null,
      load,
      put,
      async create(draft) {
        const record = await calls().create(draft)
        put(record)
        void load()
        return record
      },
      async update(id, patch) {
        const record = await calls().update(id, patch)
        if (!record) throw new Error('It no longer exists.')
        put(record)
        return record
      },
      async remove(id) {
        await calls().delete(id)
        asked++
        show(get()[name].filter((one) => one.id !== id))
        void load()
      },
    }
    return { [name]: [], ...actions } as unknown as State
  })
}
