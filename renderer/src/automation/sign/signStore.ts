// The agreements, as the Sign screen shows them.
import type { SignAction, SignRequest, SignRequestPatch } from '../../../../shared/automation/sign.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { messageOf, recordStore } from '../lib/recordStore.ts'

const records = recordStore('requests', 'sign', () => api.sign)

interface SignRequests {
  /** The one changed last first. */
  requests: SignRequest[]
  loaded: boolean
  error: string | null
  load(): Promise<void>
  create(title: string, body: string, signerNames: string[]): Promise<SignRequest | null>
  remove(id: string): Promise<void>
  /** Rejects when it was not kept. */
  update(id: string, patch: SignRequestPatch): Promise<unknown>
  send(id: string): Promise<void>
  sign(id: string, action: SignAction): Promise<void>
  voidRequest(id: string): Promise<void>
  decline(id: string, signerId: string, reason: string): Promise<void>
  clearError(): void
}

export const useSignRequestStore = createWindowStore<SignRequests>((set) => {
  records.subscribe(({ requests, loaded, error }) =>
    set({ requests, loaded, ...(error && { error: `The agreements could not be read: ${error}` }) }),
  )
  const attempt = async <T>(what: string, work: () => Promise<T>): Promise<T | null> => {
    try {
      return await work()
    } catch (error) {
      set({ error: `${what}: ${messageOf(error)}` })
      return null
    }
  }
  const step = async (what: string, work: () => Promise<SignRequest | null>) => {
    const request = await attempt(what, work)
    records.getState().put(request)
  }
  const { load, create, remove, update } = records.getState()
  return {
    requests: [],
    loaded: false,
    error: null,
    load,
    create: (title, body, signerNames) => attempt('The agreement could not be made', () => create({ title, body, signerNames })),
    remove: async (id) => void (await attempt('The agreement could not be deleted', () => remove(id))),
    update,
    send: (id) => step('The agreement could not be opened for signing', () => api.sign.send(id)),
    sign: (id, action) => step('The signature could not be saved', () => api.sign.sign(id, action)),
    voidRequest: (id) => step('The agreement could not be voided', () => api.sign.void(id)),
    decline: (id, signerId, reason) => step('This could not be saved', () => api.sign.decline(id, signerId, reason)),
    clearError: () => set({ error: null }),
  }
})
