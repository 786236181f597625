// What people do in a shared live folder travels by the service's log: each window replays it from the beginning, in one order for all.
import { newId } from '../../../../shared/newId.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { liveFolderKey } from '../../lib/cloud/scopeKeys.ts'
import { sendRealtimeFrame } from '../../lib/realtime/socket.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export type FolderEdit =
  { act: 'create'; entry: unknown } | { act: 'delete'; ids: readonly string[] } | { act: 'name'; id: string; name: string }

type Listener = (folderId: string, edits: readonly FolderEdit[]) => void
const listeners = new Set<Listener>()
/** Hears everybody's edits of the open live folders, one's own too. */
export function onFolderEdits(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

interface Unsent {
  id: string
  folderId: string
  ts: string
  edit: FolderEdit
}
const KEY = 'zv.liveFolders.unsent'
const PREFIX = liveFolderKey('')

function readEdit(value: unknown): FolderEdit[] {
  if (!isObject(value)) return []
  if (value.act === 'create') return [{ act: 'create', entry: value.entry }]
  if (value.act === 'delete' && Array.isArray(value.ids))
    return [{ act: 'delete', ids: value.ids.filter((id): id is string => typeof id === 'string') }]
  const { id, name } = value
  return value.act === 'name' && typeof id === 'string' && typeof name === 'string' ? [{ act: 'name', id, name }] : []
}

export class FolderEntries {
  readonly #actor: string
  readonly #open = new Set<string>()
  /** Until the service has listed them. */
  #unsent: Unsent[]

  constructor(actor: string) {
    this.#actor = actor
    const kept = readStored(KEY)
    this.#unsent = Array.isArray(kept) ? (kept as Unsent[]).filter((one) => isObject(one) && typeof one.folderId === 'string') : []
  }

  open(folderId: string): void {
    this.#open.add(folderId)
    this.#join(folderId)
  }
  close(folderId: string): void {
    if (this.#open.delete(folderId)) sendRealtimeFrame({ type: 'crdtLeave', payload: { partitionKey: liveFolderKey(folderId) } })
  }
  note(folderId: string, edit: FolderEdit): void {
    const unsent = { id: newId(), folderId, ts: new Date().toISOString(), edit }
    this.#keep([...this.#unsent, unsent])
    this.#send(unsent)
  }
  /** After the socket was down. */
  rejoin(): void {
    for (const folderId of new Set([...this.#open, ...this.#unsent.map((one) => one.folderId)])) this.#join(folderId)
  }
  /** True for a frame of a live folder. */
  take({ partitionKey, events }: Record<string, unknown>): boolean {
    const list = (Array.isArray(events) ? events : []).filter(isObject)
    const key = typeof partitionKey === 'string' ? partitionKey : list[0]?.partitionKey
    if (typeof key !== 'string' || !key.startsWith(PREFIX)) return false
    const folderId = key.slice(PREFIX.length)
    const heard = new Set(list.map(({ id }) => id))
    if (this.#unsent.some(({ id }) => heard.has(id))) this.#keep(this.#unsent.filter(({ id }) => !heard.has(id)))
    const edits = list.flatMap(({ payload }) => readEdit(payload))
    for (const listener of edits.length ? listeners : []) listener(folderId, edits)
    return true
  }

  #join(folderId: string): void {
    sendRealtimeFrame({ type: 'crdtJoin', payload: { partitionKey: liveFolderKey(folderId), after: 0 } })
    for (const one of this.#unsent) if (one.folderId === folderId) this.#send(one)
  }
  #send({ id, folderId, ts, edit }: Unsent): void {
    const partitionKey = liveFolderKey(folderId)
    const of = { partitionKey, objectType: 'folderEntry', objectId: folderId, field: edit.act, dataClass: 'log' }
    sendRealtimeFrame({
      type: 'crdtPush',
      payload: { event: { id, seq: null, ts, actor: this.#actor, synced: false, payload: edit, ...of } },
    })
  }
  #keep(unsent: Unsent[]): void {
    this.#unsent = unsent
    writeStored(KEY, unsent)
  }
}
