// Saved pieces of content that the user inserts again.

export const SNIPPET_KINDS = ['doc', 'widget', 'sheet', 'slide', 'design', 'diagram', 'draw'] as const
export type SnippetKind = (typeof SNIPPET_KINDS)[number]
export type SnippetScope = 'personal' | 'org'

/** Every body carries its kind; the parts that belong to an editor are in that editor's own form. */
export type SnippetBody =
  | { kind: 'doc'; content: unknown[]; text: string }
  | { kind: 'widget'; widgetKind: string; title: string; content: string; width: number; height: number; color: string | null }
  | {
      kind: 'sheet'
      rows: string[][]
      origin?: { r: number; c: number }
      formats?: Record<string, unknown>
      merges?: { r1: number; c1: number; r2: number; c2: number }[]
      validations?: { r1: number; c1: number; r2: number; c2: number; rule: unknown; strict?: boolean }[]
      colWidths?: Record<string, number>
    }
  | { kind: 'slide'; elements: unknown[] }
  | { kind: 'design'; elements: unknown[]; stories?: Record<string, unknown>; swatches?: unknown[] }
  | { kind: 'diagram'; nodes: unknown[]; edges: unknown[] }
  | { kind: 'draw'; objects: unknown[]; assets: Record<string, unknown>; swatches: unknown[] }

export interface Snippet {
  id: string
  kind: SnippetKind
  name: string
  description: string
  body: SnippetBody
  tags: string[]
  scope: SnippetScope
  orgId: string
  authorId: string | null
  /** Rises with every written body and with nothing else. */
  revision: number
  usageCount: number
  createdAt: number
  updatedAt: number
}
export interface SnippetDraft {
  /** Both of one that was deleted and comes back. */
  id?: string
  revision?: number
  kind: SnippetKind
  name: string
  description?: string
  body: SnippetBody
  tags?: string[]
  scope?: SnippetScope
}
export interface SnippetPatch {
  name?: string
  description?: string
  tags?: string[]
  scope?: SnippetScope
  body?: SnippetBody
  expectedRevision?: number
}
export interface SnippetQuery {
  kinds?: SnippetKind[]
  scope?: SnippetScope
  search?: string
}
export type SnippetAnswer = { ok: true; snippet: Snippet } | { ok: false; error: string; conflictWith?: Snippet }
