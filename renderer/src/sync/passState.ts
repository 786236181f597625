// What one pass has met so far. A refusal outranks a missing connection: waiting does not help against it.
import type { SyncItemType } from '../../../shared/sync/items.ts'
import { type CloudAnswer, errorTextOf } from '../lib/cloud/accountService.ts'
import type { SyncScope } from './scopes.ts'
import type { WrittenApart } from './tellApart.ts'

export class SyncPass {
  readonly token: string
  failure: 'none' | 'offline' | 'server' = 'none'
  /** The service's own words. */
  said: string | null = null
  isSignedOut = false
  applied = 0
  /** Shared desks where this person may only look, and had changed something. */
  readonly refusedDesks = new Set<string>()
  /** Some of what came could not be stored yet. */
  hasWaiting = false
  /** Where two people wrote at once, for them to look at. */
  readonly apart: WrittenApart[] = []
  /** Something went out that others of this person's devices have to hear of. */
  hasSent = false
  /** Another pass would bring more at once. */
  isUnfinished = false
  /** Bytes of files went out or came: there are fewer left with each pass. */
  hasCarried = false
  readonly changedTypes = new Set<SyncItemType>()
  /** What was synced, in this order. */
  readonly scopes: SyncScope[] = []

  constructor(token: string) {
    this.token = token
  }

  noteFailure({ status, json }: CloudAnswer): void {
    if (!status) {
      if (this.failure === 'none') this.failure = 'offline'
      return
    }
    if (status === 401) this.isSignedOut = true
    this.failure = 'server'
    this.said ??= errorTextOf(json)
  }

  /** Each further request would wait for its own end. */
  get isCut(): boolean {
    return this.failure === 'offline' || this.isSignedOut
  }
}
