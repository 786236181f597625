// Documents written together. Their first content may come with POST /livedocs as `update`.

export type DocumentRole = 'owner' | 'editor' | 'viewer'
export interface LiveDocumentMember {
  accountId: string
  handle: string
  name: string
  email: string
  role: DocumentRole
}
/** GET /livedocs/<id> as `doc`; GET /livedocs a list as `docs`, with an empty `body`. */
export interface LiveDocMeta {
  id: string
  title: string
  docType: string
  body: string
  ownerAccountId: string
  orgId: string | null
  /** It was passed to its owner by somebody else. */
  inherited?: boolean
  /** What the asking account may do. */
  role: DocumentRole
  members: LiveDocumentMember[]
  /** Addresses without an account yet. */
  pending: { email: string; role: DocumentRole }[]
  /** When it was shared first; an older service does not say. */
  createdAt?: number
  updatedAt: number
}
/** GET /livedocs/<id>/comments as `comments`, POST one as `comment`. */
export interface LiveComment {
  id: string
  parentId: string | null
  authorAccountId: string
  body: string
  createdAt: number
  resolved: boolean
  anchor: string | null
}
/** Frame `docComment`. */
export type DocCommentFrame = { docId: string } & ({ comment: LiveComment } | { deletedId: string })
