// Comment threads in local rich-text documents.
import { newId } from '../../shared/newId.ts'
import type { DocComment, DocCommentDraft } from '../../shared/records/document.ts'
import { sql } from './statements.ts'

type CommentRow = Omit<DocComment, 'resolved'> & { resolved: number | null }

export function listDocComments(docId: string): DocComment[] {
  return sql<[string], CommentRow>(
    `SELECT id, doc_id AS docId, parent_id AS parentId, anchor_id AS anchorId, anchor, coalesce(author, '') AS author, coalesce(body, '') AS body,
     resolved, created_at AS createdAt FROM doc_comments WHERE doc_id = ? ORDER BY created_at, rowid`,
  )
    .all(docId)
    .map((row) => ({ ...row, resolved: row.resolved === 1 }))
}

export function addDocComment(draft: DocCommentDraft): DocComment {
  const comment: DocComment = {
    id: draft.id ?? newId(),
    docId: draft.docId,
    parentId: draft.parentId ?? null,
    anchorId: draft.anchorId ?? null,
    anchor: draft.anchor ?? null,
    author: draft.author,
    body: draft.body,
    resolved: draft.resolved === true,
    createdAt: draft.createdAt ?? Date.now(),
  }
  sql(
    'INSERT INTO doc_comments (id, doc_id, parent_id, anchor_id, anchor, author, body, resolved, created_at) VALUES (@id, @docId, @parentId, @anchorId, @anchor, @author, @body, @resolved, @createdAt)',
  ).run({ ...comment, resolved: Number(comment.resolved) })
  return comment
}

export function removeDocComment(id: string): boolean {
  return sql('DELETE FROM doc_comments WHERE id = ?').run(id).changes > 0
}

export function resolveDocComment(id: string, resolved: boolean): boolean {
  return sql('UPDATE doc_comments SET resolved = ? WHERE id = ?').run(Number(resolved), id).changes > 0
}

export function setDocCommentAnchor(id: string, anchor: string | null): boolean {
  return sql('UPDATE doc_comments SET anchor = ? WHERE id = ?').run(anchor, id).changes > 0
}
