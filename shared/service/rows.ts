// Rows of a workspace as they travel, in the three scopes: /workspace/items, /workspace/org/items, /workspace/shared/items.

export interface ServiceItem {
  id: string
  itemType: string
  /** As it was sent; null for a deleted one. */
  body: Record<string, unknown> | null
  rev: number
  deleted: boolean
  /** Rows of an organisation. */
  teamId?: string | null
  /** Rows of a shared desk. */
  rootId?: string
  /** Whether the account that asks has brought it to the shared desk or organisation, where that is known. */
  isOwn?: boolean
}
/** PUT <scope>/<id>. */
export interface ItemPush {
  itemType: string
  body: unknown
  /** Left out for a row that was never sent. */
  baseRev?: number
  teamId?: string | null
  rootId?: string
}
/** PUT and DELETE: 200 with the new revision, or 409 with what stands against it. */
export interface ItemWritten {
  ok: boolean
  item?: ServiceItem
}
/** GET <scope>?since=&limit=&cursor= */
export interface ItemPage {
  ok: true
  items: ServiceItem[]
  more: boolean
  nextCursor: string | null
  /** Where the next pull begins. */
  now: number
  /** Another one after an older backup was put back. */
  lineage?: string
  /** Shared desks only: all that the account sees, those it owns, and the handle of each owner. */
  roots?: string[]
  owned?: string[]
  /** Those of them that somebody else has passed on. */
  inherited?: string[]
  /** By desk, the revision at which this sharing began: rows of an earlier one are older, and gone. */
  begun?: Record<string, number>
  ownerHandles?: Record<string, string>
  /** For people to read. */
  ownerNames?: Record<string, string>
}
