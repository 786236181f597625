// Desks with people, links, usable desks, live desks and hand-offs.

/** Answer of /workspace/desk/share, as `access`. */
export interface DeskAccess {
  owner: string
  grants: { accountId: string; name: string; handle: string; email: string; permission: 'edit' | 'view' }[]
  /** Addresses without an account yet, and people who have not accepted. */
  pending: { email: string; permission: 'edit' | 'view' }[]
}
/** POST /workspace/desk/share. */
export interface DeskShareFields {
  rootId: string
  rootTitle?: string
  permission?: 'edit' | 'view'
  invites: ({ accountId: string; permission?: 'edit' | 'view' } | { email: string; permission?: 'edit' | 'view' })[]
}
/** GET /share/<token>, as `record`. POST /share takes the same and answers {`viewerUrl`}. */
export interface ShareRecord {
  token: string
  kind: string
  snapshot: unknown
  fromHandle: string
  scope: 'view' | 'copy'
  expiresAt: number | null
  createdBy?: string | null
  createdAt?: number
  /** Sent only: with it, whoever made the link without an account changes and ends it. DELETE takes it too. */
  makerKey?: string | undefined
}
export interface ShareRecipient {
  email: string
  handle?: string
  /** Only in the answer to an invitation. */
  accountId?: string
  status: 'accepted' | 'invited'
}
/** POST and PUT /shares/ephemeral answer it as `share`, GET a list as `shares`. */
export interface UsableDesk {
  token: string
  rootId: string
  title: string
  sizeBytes: number
  createdAt: number
  updatedAt: number
  expiresAt: number | null
  opens: number
  lastOpenedAt: number | null
}
/** GET /shares/handoff/<id>. */
export interface DeskHandoff {
  ok: true
  title: string
  /** The text of the desk's bundle. */
  bundle: string
}
