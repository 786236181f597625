// Saved pieces of content that the user inserts again.
import { newId } from '../../shared/newId.ts'
import { isObject, PERSONAL_ORG_ID, parseJson, parseTextList, type Result } from '../../shared/records/common.ts'
import type { Snippet, SnippetAnswer, SnippetDraft, SnippetPatch, SnippetQuery, SnippetScope } from '../../shared/records/snippet.ts'
import { emptySnippetBody, isSnippetKind, snippetBodyIsEmpty, snippetBodyMatchesKind } from '../../shared/snippetBodies.ts'
import { notify } from './notices.ts'
import { getActiveOrgId, getCachedEmail, getMeta, setMeta } from './session.ts'
import { inTransaction, sql, updateColumns } from './statements.ts'

type SnippetRow = Omit<Snippet, 'kind' | 'scope' | 'body' | 'tags'> & { kind: string; scope: string; body: string; tags: string }

function rowToSnippet(row: SnippetRow): Snippet {
  const kind = isSnippetKind(row.kind) ? row.kind : 'doc'
  const stored = parseJson(row.body)
  return {
    ...row,
    kind,
    scope: row.scope === 'org' ? 'org' : 'personal',
    body: snippetBodyMatchesKind(kind, stored) ? stored : emptySnippetBody(kind),
    tags: parseTextList(row.tags),
  }
}

const selectSnippets = (rest: string, ...args: unknown[]) =>
  sql<unknown[], SnippetRow>(
    `SELECT id, kind, name, description, tags_json AS tags, scope, org_id AS orgId, author_id AS authorId, revision, usage_count AS usageCount,
     created_at AS createdAt, updated_at AS updatedAt, body_json AS body FROM zv_snippets WHERE ${rest}`,
  )
    .all(...args)
    .map(rowToSnippet)

export function getSnippet(id: string): Snippet | null {
  return selectSnippets('id = ?', id)[0] ?? null
}

/** Snippets of the active organisation, newest first. */
export function listSnippets({ kinds, scope, search = '' }: SnippetQuery = {}): Snippet[] {
  const wanted = search.trim().toLowerCase()
  return selectSnippets('org_id = ? ORDER BY updated_at DESC, id', getActiveOrgId()).filter((snippet) => {
    if ((kinds && !kinds.includes(snippet.kind)) || (scope && snippet.scope !== scope)) return false
    const text = snippet.body.kind === 'doc' ? snippet.body.text : ''
    return !wanted || [snippet.name, snippet.description, ...snippet.tags, text].join(' ').toLowerCase().includes(wanted)
  })
}

const cleanTags = (tags: readonly string[]) => tags.map((tag) => tag.trim()).filter(Boolean)
const refuse = (error: string): { ok: false; error: string } => ({ ok: false, error })

const DELETED = 'deleted_snippets'
const nameKey = ({ orgId, kind, name }: Pick<Snippet, 'orgId' | 'kind' | 'name'>) => JSON.stringify([orgId, kind, name.toLowerCase()])
/** The ids of deleted ones, by their names: texts that show one live take a replacement under the same name for it. */
const deletedIds = (): Record<string, unknown> => {
  const stored = parseJson(getMeta(DELETED))
  return isObject(stored) ? stored : {}
}

export function createSnippet(draft: SnippetDraft): SnippetAnswer {
  const { kind, body } = draft
  const name = draft.name.trim()
  if (!name) return refuse('A snippet needs a name.')
  if (!isSnippetKind(kind)) return refuse(`Unknown snippet kind: ${kind}`)
  if (!snippetBodyMatchesKind(kind, body)) return refuse(`A ${kind} snippet needs a ${kind} body.`)
  if (snippetBodyIsEmpty(body)) return refuse('There is nothing in this selection to save.')
  const orgId = getActiveOrgId()
  const scope: SnippetScope = draft.scope === 'org' && orgId !== PERSONAL_ORG_ID ? 'org' : 'personal'
  const now = Date.now()
  const known = draft.id ?? deletedIds()[nameKey({ orgId, kind, name })]
  const isBack = typeof known === 'string' && !getSnippet(known)
  const id = (isBack && known) || newId()
  // Whoever still edits the deleted one has to learn that this is another.
  const backRevision = (draft.id && draft.revision) || now
  sql(
    `INSERT INTO zv_snippets (id, kind, name, description, body_json, tags_json, scope, org_id, author_id, revision, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    kind,
    name,
    (draft.description ?? '').trim(),
    JSON.stringify(body),
    JSON.stringify(cleanTags(draft.tags ?? [])),
    scope,
    orgId,
    getCachedEmail(),
    isBack ? backRevision : 1,
    now,
    now,
  )
  if (isBack) notify('snippetChanged', id)
  return { ok: true, snippet: getSnippet(id) as Snippet }
}

export function updateSnippet(id: string, patch: SnippetPatch): SnippetAnswer {
  return inTransaction((): SnippetAnswer => {
    const before = getSnippet(id)
    if (!before) return refuse('That snippet no longer exists.')
    if (patch.expectedRevision !== undefined && patch.expectedRevision !== before.revision) {
      return { ok: false, error: 'This snippet was changed somewhere else while you were editing it.', conflictWith: before }
    }
    const columns: Record<string, unknown> = { updated_at: Date.now() }
    if (patch.name !== undefined) {
      columns.name = patch.name.trim()
      if (!columns.name) return refuse('A snippet needs a name.')
    }
    if (patch.body !== undefined) {
      if (!snippetBodyMatchesKind(before.kind, patch.body)) return refuse(`A ${before.kind} snippet needs a ${before.kind} body.`)
      if (snippetBodyIsEmpty(patch.body)) return refuse('A snippet cannot be emptied.')
      columns.body_json = JSON.stringify(patch.body)
      columns.revision = before.revision + 1
    }
    if (patch.description !== undefined) columns.description = patch.description.trim()
    if (patch.tags !== undefined) columns.tags_json = JSON.stringify(cleanTags(patch.tags))
    if (patch.scope !== undefined && before.orgId !== PERSONAL_ORG_ID) columns.scope = patch.scope === 'org' ? 'org' : 'personal'
    updateColumns('zv_snippets', id, columns)
    notify('snippetChanged', id)
    const snippet = getSnippet(id)
    return snippet ? { ok: true, snippet } : refuse('The snippet could not be read back.')
  })
}

export function deleteSnippet(id: string): Result {
  const snippet = getSnippet(id)
  if (!snippet) return refuse('That snippet no longer exists.')
  inTransaction(() => {
    sql('DELETE FROM zv_snippets WHERE id = ?').run(id)
    setMeta(DELETED, JSON.stringify({ ...deletedIds(), [nameKey(snippet)]: id }))
  })
  notify('snippetChanged', id)
  return { ok: true }
}

/** Counts an insertion. It is no change of the snippet, so nothing else moves. */
export function recordSnippetUse(id: string): void {
  sql('UPDATE zv_snippets SET usage_count = usage_count + 1 WHERE id = ?').run(id)
}

export function forkSnippet(id: string): SnippetAnswer {
  const source = getSnippet(id)
  if (!source) return refuse('That snippet no longer exists.')
  const { kind, name, description, body, tags } = source
  return createSnippet({ kind, name: `${name} (copy)`, description, body, tags, scope: 'personal' })
}
