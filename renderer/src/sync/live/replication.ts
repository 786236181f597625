// Edits ahead of their rows: what is typed here appears in the other windows at once, and the other way round.
import type { ChangeLogEntry } from '../../../../bridge/families/crdt.ts'
import { newId } from '../../../../shared/newId.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { syncDeviceId } from '../../lib/cloud/scopeKeys.ts'
import type { ReceivedFrame } from '../../lib/realtime/frames.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { sendRealtimeFrame } from '../../lib/realtime/socket.ts'
import { onKeepLocal } from '../../lib/services/keepLocal.ts'
import { setSyncEmitter } from '../../lib/storeKit/syncEmitter.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { onOrgSwitch } from '../../lib/stores/organisations.ts'
import { onSent, syncWorkspaceOnce } from '../pass.ts'
import { type EditedRow, makeEmitter } from './editedRows.ts'
import { FolderEntries } from './folderEntries.ts'
import { wantedPartitions } from './partitions.ts'
import { showReceived, showWires } from './showReceived.ts'

/** Field names of events: new values of one row; rows were sent, so that a pass brings something. */
const EDITS = 'edits'
const ROWS = 'rows'
const isOfWires = (partition: string) => partition.startsWith('l:')
const warn = (what: string) => (error: unknown) => console.warn(`[sync] ${what}:`, error)

export class Replication {
  readonly #accountId: string
  readonly #actor: string
  #joined = new Set<string>()
  readonly #folders: FolderEntries
  readonly #ends: (() => void)[]

  constructor(accountId: string) {
    this.#accountId = accountId
    this.#actor = `${accountId}:${syncDeviceId()}`
    this.#folders = new FolderEntries(this.#actor)
    setSyncEmitter(
      makeEmitter(
        (rows) => void this.#sendEdits(rows).catch(warn('an edit was not sent ahead')),
        () => void this.#sendWires().catch(warn('a wire was not sent')),
        this.#folders,
      ),
    )
    this.#ends = [
      onRealtime('replicationRejoin', () => this.#rejoin()),
      onRealtime('replication', (frame) => void this.#take(frame).catch(warn('an edit from elsewhere was not taken in'))),
      onOrgSwitch(() => this.#join()),
      useNodeStore.subscribe((state, before) => state.nodes !== before.nodes && this.#join()),
      onSent(() => this.#tellRowsSent()),
      onKeepLocal(() => this.#join()),
    ]
    this.#rejoin()
  }

  end(): void {
    setSyncEmitter(null)
    for (const end of this.#ends) end()
    for (const partitionKey of this.#joined) sendRealtimeFrame({ type: 'crdtLeave', payload: { partitionKey } })
    this.#joined.clear()
  }

  /** After the socket was down the service knows nothing of what was joined. */
  #rejoin(): void {
    this.#joined.clear()
    this.#join()
    this.#folders.rejoin()
    void this.#sendWires().catch(warn('wires were not sent'))
  }

  #join(): void {
    const wanted = wantedPartitions(this.#accountId)
    for (const partitionKey of this.#joined)
      if (!wanted.has(partitionKey)) sendRealtimeFrame({ type: 'crdtLeave', payload: { partitionKey } })
    const added = [...wanted].filter((key) => !this.#joined.has(key))
    this.#joined = wanted
    for (const partitionKey of added) void this.#joinOne(partitionKey).catch(warn('a partition was not joined'))
  }
  async #joinOne(partitionKey: string): Promise<void> {
    const after = isOfWires(partitionKey) ? await api.crdt.lastWireNumber(partitionKey) : undefined
    if (this.#joined.has(partitionKey)) sendRealtimeFrame({ type: 'crdtJoin', payload: { partitionKey, ...(after ? { after } : {}) } })
  }

  #push(event: Pick<ChangeLogEntry, 'partitionKey' | 'objectType' | 'objectId' | 'field' | 'dataClass' | 'payload'>): void {
    const whole: ChangeLogEntry = { id: newId(), seq: null, ts: new Date().toISOString(), actor: this.#actor, synced: false, ...event }
    sendRealtimeFrame({ type: 'crdtPush', payload: { event: whole } })
  }

  async #sendEdits(rows: readonly EditedRow[]): Promise<void> {
    for (const { edits, ...of } of await api.crdt.collect(rows))
      if (this.#joined.has(of.partitionKey)) this.#push({ ...of, field: EDITS, dataClass: 'register', payload: { edits } })
  }

  /** They count as sent once the service has listed them. */
  async #sendWires(): Promise<void> {
    for (const entry of await api.crdt.unsentWires())
      if (this.#joined.has(entry.partitionKey))
        sendRealtimeFrame({ type: 'crdtPush', payload: { event: { ...entry, actor: this.#actor } } })
  }

  /** The service announces changes of organisations and shared desks itself, those of one's own workspace nobody. */
  #tellRowsSent(): void {
    const partitionKey = `n:acct:${this.#accountId}`
    if (this.#joined.has(partitionKey))
      this.#push({ partitionKey, objectType: 'node', objectId: this.#accountId, field: ROWS, dataClass: 'set', payload: null })
    void this.#sendWires().catch(warn('wires were not sent'))
  }

  async #take({ type, payload }: ReceivedFrame): Promise<void> {
    if (type === 'crdtSync' && this.#folders.take(payload)) return
    if (type === 'crdtSync') {
      const events = Array.isArray(payload.events) ? payload.events : []
      if (events.length) showWires(await api.crdt.receiveWires(events))
      return
    }
    const { event } = payload
    if (!isObject(event) || typeof event.partitionKey !== 'string' || !this.#joined.has(event.partitionKey)) return
    if (event.field === ROWS) return void (await syncWorkspaceOnce())
    const edits = isObject(event.payload) && Array.isArray(event.payload.edits) ? event.payload.edits : []
    if (event.field === EDITS && edits.length) showReceived(await api.crdt.receive([{ partitionKey: event.partitionKey, edits }]))
  }
}
