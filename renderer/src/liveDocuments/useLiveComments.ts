// The comments of a live document, as everybody who has it open sees them.
import { useCallback, useEffect, useMemo, useState } from 'react'
import type { LiveComment, LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { colourOfPerson } from '../lib/kit/Avatar.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import {
  addLiveComment,
  deleteLiveComment,
  type LiveCommentDraft,
  listLiveComments,
  newCommentId,
  resolveLiveComment,
  updateCommentAnchor,
} from './service.ts'

const sorted = (comments: readonly LiveComment[]) => [...comments].sort((a, b) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1))
const withComment = (comments: readonly LiveComment[], comment: LiveComment) =>
  sorted([...comments.filter(({ id }) => id !== comment.id), comment])

export function useLiveComments({ id, members }: Pick<LiveDocMeta, 'id' | 'members'>) {
  const [comments, setComments] = useState<readonly LiveComment[]>([])
  const token = useAccountStore((state) => state.sessionToken)
  const myId = useAccountStore((state) => state.account?.id)

  useEffect(() => {
    let isCurrent = true
    setComments([])
    const load = async () => {
      const list = token && (await listLiveComments(token, id))
      if (isCurrent && list) setComments(sorted(list))
    }
    void load()
    const ends = [
      onRealtime('reconnect', () => void load()),
      onRealtime('docComment', (frame) => {
        if (frame.docId !== id) return
        if ('comment' in frame) setComments((list) => withComment(list, frame.comment))
        else setComments((list) => list.filter((one) => one.id !== frame.deletedId && one.parentId !== frame.deletedId))
      }),
    ]
    return () => {
      isCurrent = false
      for (const end of ends) end()
    }
  }, [id, token])

  const add = useCallback(
    async (body: string, more: LiveCommentDraft = {}): Promise<LiveComment | null> => {
      const stored = token ? await addLiveComment(token, id, body, { id: newCommentId(), ...more }) : null
      if (stored) setComments((list) => withComment(list, stored))
      else showNotice({ text: 'That comment could not be saved. Your text is still in the box.', icon: 'warning' }, 8000)
      return stored
    },
    [id, token],
  )
  const keepAnchor = useCallback(
    async (commentId: string, anchor: string) => {
      if (token && (await updateCommentAnchor(token, commentId, anchor)).ok)
        setComments((list) => list.map((one) => (one.id === commentId ? { ...one, anchor } : one)))
    },
    [token],
  )
  const threads = useMemo(() => {
    const said = ({ id: commentId, authorAccountId, body, createdAt }: LiveComment) => {
      const you = authorAccountId === myId
      const { name, handle } = members.find((member) => member.accountId === authorAccountId) ?? {}
      const colour = handle && colourOfPerson(handle)
      return { id: commentId, author: name || (you ? 'You' : 'Someone'), ...(colour && { colour }), body, createdAt, you }
    }
    return comments
      .filter(({ parentId }) => !parentId)
      .map((root) => ({
        ...said(root),
        resolved: root.resolved,
        replies: comments.filter(({ parentId }) => parentId === root.id).map(said),
      }))
  }, [comments, members, myId])
  const attempt = useCallback(
    async (run: (session: string) => Promise<boolean>) => {
      if (!token || !(await run(token))) showNotice({ text: 'The comment could not be changed. Please try again.', icon: 'warning' }, 8000)
    },
    [token],
  )
  const acts = useMemo(
    () => ({
      onReply: async (parentId: string, text: string) => !!text.trim() && (await add(text.trim(), { parentId })) !== null,
      onResolve: (commentId: string, resolved: boolean) => void attempt((session) => resolveLiveComment(session, commentId, resolved)),
      async onDelete(commentId: string) {
        const replies = comments.filter(({ parentId }) => parentId === commentId).length
        const body = `${replies ? 'Its replies go with it. ' : ''}Nobody who shares this document sees it any more.`
        if (await askToConfirm({ title: 'Delete this comment?', body, confirmLabel: 'Delete', danger: true }))
          await attempt((session) => deleteLiveComment(session, commentId))
      },
    }),
    [add, attempt, comments],
  )
  return { comments, threads, add, keepAnchor, acts }
}
