// Documents with their comments and earlier states.
import type { ResearchOptions } from '../../shared/ai/research.ts'
import type { WriteOrigin } from '../../shared/records/common.ts'
import type {
  DocComment,
  DocCommentDraft,
  DocSnapshot,
  DocType,
  Document,
  DocumentDraft,
  DocumentMeta,
  DocumentPatch,
  DocumentSave,
} from '../../shared/records/document.ts'
import type { SlideDeck } from '../../shared/slides/types.ts'
import { any, boolean, call, event, nullable, number, object, optional, type Page, string } from '../family.ts'

export type GeneratedSlides = { ok: true; title?: string; body: SlideDeck } | { ok: false; error: string; needsApiKey?: true }

export interface DocumentRequest extends ResearchOptions {
  docType: DocType
  prompt: string
  audience?: string
}
export interface GeneratedDocument {
  ok: true
  title: string
  /** As the normaliser of its type takes it. */
  body: unknown
}

export const documents = {
  list: call<() => DocumentMeta[]>(null),
  get: call<(id: string) => Document | null>([string]),
  /** A live one of any organisation, without its body. */
  about: call<(id: string) => (DocumentMeta & { orgId: string }) | null>([string]),
  create: call<(draft: DocumentDraft, origin?: WriteOrigin) => Document>([object, optional(string)], { large: true }),
  /** The label names the version that the change leaves behind. */
  update: call<(id: string, patch: DocumentPatch, label?: string, origin?: WriteOrigin) => Document | null>(
    [string, object, optional(string), optional(string)],
    { large: true },
  ),
  onChanged: event<[id: string, bodyRev: number]>('documents:changed'),
  /** Writes only when the body is still the one that the change started from. */
  updateBody: call<(id: string, body: unknown, expectedBodyRev: number, label?: string) => DocumentSave>(
    [string, any, number, optional(string)],
    { large: true },
  ),
  /** The same with a copy of what several people write in live. */
  keepLiveCopy: call<(id: string, body: unknown, expectedBodyRev: number) => DocumentSave>([string, any, number], { large: true }),
  delete: call<(id: string, origin?: WriteOrigin) => boolean>([string, optional(string)]),
  listTrashed: call<() => DocumentMeta[]>(null),
  listComments: call<(docId: string) => DocComment[]>([string], { channel: 'docComments:list' }),
  addComment: call<(draft: DocCommentDraft) => DocComment>([object], { channel: 'docComments:add' }),
  removeComment: call<(id: string) => boolean>([string], { channel: 'docComments:remove' }),
  resolveComment: call<(id: string, resolved: boolean) => boolean>([string, boolean], { channel: 'docComments:resolve' }),
  setCommentAnchor: call<(id: string, anchor: string | null) => boolean>([string, nullable(string)], { channel: 'docComments:setAnchor' }),
  listSnapshots: call<(docId: string) => DocSnapshot[]>([string]),
  /** Of the body as it is stored now, or of another one, as JSON text. */
  keepVersion: call<(docId: string, label: string, body?: string) => DocSnapshot | null>([string, string, optional(string)], {
    large: true,
  }),
  restoreSnapshot: call<(snapshotId: string) => Document | null>([string]),
  restore: call<(id: string) => boolean>([string]),
  purge: call<(id: string) => boolean>([string]),
  upsert: call<(draft: DocumentDraft & { id: string }) => Document>([object], { large: true }),
  generate: call<(request: DocumentRequest) => GeneratedDocument | { ok: false; error: string; needsApiKey?: true }>([object]),
  /** A deck, or slides for one: the mode is "deck", "append" or "redesign". */
  generateSlides: call<(request: { mode?: string; prompt: string } & ResearchOptions) => GeneratedSlides>([object]),
  reindex: call(null),
  semanticActive: call(null),
  enrich: call<(id: string) => { ok: boolean; reason?: string }>([string]),
  enrichAll: call<(force?: boolean) => { enriched: number; skipped: number; failed: number; reason?: string }>(null),
  metadata: call([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly documents: Page<typeof documents>
  }
}
