// What somebody noted while a shared document was still theirs alone. Nobody else sees it until they share it.
import { useCallback, useEffect, useMemo, useState } from 'react'
import type { DocComment } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { documentOfLive } from '../../lib/documents/liveTwins.ts'
import { idOfCopy, joinedComments, type LiveCommentDraft, noteJoined } from '../../liveDocuments/index.ts'
import type { DocReply, DocThread } from '../panes/CommentsPane.tsx'

/**
 * Reads the comments kept under the document's own id, turns them into private threads for the
 * pane, and copies one thread at a time into the shared text. Threads and replies are all drawn
 * from one flat list. Sharing sends the starter first, then its replies, then the resolved state,
 * and drops the thread from that list only at the end.
 */
const asReply = ({ id, author, createdAt, body }: DocComment): DocReply => ({ id, author: author || 'You', createdAt, body, you: true })

interface SharedOnes {
  ids: ReadonlySet<string>
  add(body: string, more: LiveCommentDraft): Promise<unknown>
  onResolve(commentId: string, resolved: boolean): void
  /** The place of these words in the shared text. */
  anchorOf(comment: DocComment): string | null
}

export function useEarlierComments(liveId: string) {
  const [all, setAll] = useState<readonly DocComment[]>([])
  useEffect(() => {
    let isCurrent = true
    api.documents.listComments(documentOfLive(liveId) ?? liveId).then(
      (list) => {
        const joined = joinedComments()
        // Chosen by thread: a starter that has already joined takes its replies out with it, and a
        // reply whose starter is not in the list is left out too.
        const threads = new Set(list.filter(({ id, parentId }) => !parentId && !joined.has(id)).map(({ id }) => id))
        if (isCurrent) setAll(list.filter(({ id, parentId }) => threads.has(parentId ?? id)))
      },
      (error: unknown) => console.warn('[docs] the comments from before could not be read', error),
    )
    return () => {
      // An answer that comes after the text has changed or the pane has gone must not fill the
      // list.
      isCurrent = false
    }
  }, [liveId])

  const threads = useMemo(
    () =>
      all
        .filter(({ parentId }) => !parentId)
        .map((comment): DocThread => {
          const replies = all.filter(({ parentId }) => parentId === comment.id).map(asReply)
          return { ...asReply(comment), resolved: comment.resolved, replies, isPrivate: true }
        }),
    [all],
  )
  const share = useCallback(
    async (threadId: string, { ids, add, onResolve, anchorOf }: SharedOnes) => {
      // The first match is taken as the starter, so a thread's starter has to stand before its
      // replies in the list.
      const [thread, ...replies] = all.filter(({ id, parentId }) => (parentId ?? id) === threadId)
      if (!thread) return
      const id = await idOfCopy(liveId, thread.id)
      const { createdAt, body, resolved } = thread
      // A copy that is already among the shared ids is not sent again, so sharing can be repeated
      // after it stopped halfway. When adding gives nothing back, the thread stays private and its
      // replies are not tried, as they would have no parent.
      if (!ids.has(id) && !(await add(body, { id, createdAt, anchor: anchorOf(thread) }))) return
      for (const reply of replies) {
        const copy = await idOfCopy(liveId, reply.id)
        // The thread stays here as well until all of it has arrived; what has, stands there once.
        if (!ids.has(copy) && !(await add(reply.body, { id: copy, parentId: id, createdAt: reply.createdAt }))) return
      }
      if (resolved) onResolve(id, true)
      noteJoined(thread.id)
      setAll((list) => list.filter((one) => (one.parentId ?? one.id) !== threadId))
    },
    [all, liveId],
  )
  return useMemo(() => ({ comments: all, threads, share }), [all, threads, share])
}
