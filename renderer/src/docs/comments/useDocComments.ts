// The comments of a stored document: loaded, shown at their words, written and answered.
import type { Editor } from '@tiptap/core'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { DocComment } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askForText, tell } from '../../lib/prompt/prompts.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { commentGate, useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import type { DocCommenting, DocReply } from '../panes/CommentsPane.tsx'
import { commentTextIndex, makeCommentAnchor, readAnchor, resolveAnchor } from './anchors.ts'

const asReply = ({ id, author, createdAt, body }: DocComment): DocReply => ({ id, author: author || 'You', createdAt, body, you: true })

export function useDocComments(documentId: string, editor: Editor | null): DocCommenting {
  const [comments, setComments] = useState<readonly DocComment[]>([])
  const account = useAccountStore((state) => state.account)
  const author = account?.name || account?.email.split('@')[0] || 'You'

  useEffect(() => {
    let isCurrent = true
    setComments([])
    api.documents.listComments(documentId).then(
      (list) => isCurrent && setComments(list),
      (error) => console.warn('[docs] the comments could not be read', error),
    )
    return () => {
      isCurrent = false
    }
  }, [documentId])

  /** Each anchor is sent once, since storing it changes the list that this runs for. */
  const sent = useRef(new Set<string>())
  useEffect(() => {
    if (!editor || editor.isDestroyed) return
    const starters = comments.filter(({ parentId, anchor }) => !parentId && anchor)
    const index = starters.length ? commentTextIndex(editor.state.doc) : null
    const ranges = starters.flatMap((comment) => {
      const anchor = readAnchor(comment.anchor)
      const found = index && anchor && resolveAnchor(index, anchor)
      if (!found) return []
      const fresh = JSON.stringify(found.fresh)
      const key = `${comment.id}:${fresh}`
      if (fresh !== comment.anchor && !sent.current.has(key)) {
        sent.current.add(key)
        api.documents.setCommentAnchor(comment.id, fresh).then(
          (stored) => {
            if (!stored) sent.current.delete(key)
            else setComments((list) => list.map((one) => (one.id === comment.id ? { ...one, anchor: fresh } : one)))
          },
          () => sent.current.delete(key),
        )
      }
      return [{ id: comment.id, from: found.from, to: found.to, state: comment.resolved ? ('resolved' as const) : ('open' as const) }]
    })
    editor.commands.setCommentRanges(ranges)
  }, [editor, comments])

  const add = useCallback(async (draft: Parameters<typeof api.documents.addComment>[0]) => {
    try {
      const stored = await api.documents.addComment(draft)
      setComments((list) => [...list, stored])
    } catch (error) {
      console.error('[docs] a comment could not be stored', error)
      showNotice({ text: 'The comment could not be saved. Please try again.', icon: 'warning' }, 8000)
    }
  }, [])

  return useMemo(() => {
    const signIn = () => useSignInPromptStore.getState().requestOpen()
    return {
      threads: comments
        .filter(({ parentId }) => !parentId)
        .map((comment) => ({
          ...asReply(comment),
          resolved: comment.resolved,
          replies: comments.filter(({ parentId }) => parentId === comment.id).map(asReply),
        })),
      canComment: !!account,
      onSignIn: signIn,
      async onAdd() {
        if (!editor || !commentGate(account, signIn)) return
        const { empty, from, to } = editor.state.selection
        if (empty) {
          const body = 'Highlight the passage the comment is about, then add the comment.'
          await tell({ title: 'Select some text first', body, confirmLabel: 'OK' })
          return
        }
        const anchor = JSON.stringify(makeCommentAnchor(editor.state.doc, from, to))
        const body = (await askForText({ title: 'New comment', multiline: true, confirmLabel: 'Comment' }))?.trim()
        if (body) await add({ docId: documentId, body, author, anchor })
      },
      onReply(parentId, text) {
        const body = text.trim()
        if (body && commentGate(account, signIn)) void add({ docId: documentId, body, author, parentId })
      },
      onJump(id) {
        const comment = comments.find((one) => one.id === id)
        if (!editor || !comment) return
        const anchor = readAnchor(comment.anchor)
        const found = anchor && resolveAnchor(commentTextIndex(editor.state.doc), anchor)
        if (found) editor.chain().focus().setTextSelection(found).scrollIntoView().run()
        else if (comment.anchorId) {
          const mark = editor.view.dom.querySelector(`[data-comment-id="${CSS.escape(comment.anchorId)}"]`)
          mark?.scrollIntoView({ behavior: 'smooth', block: 'center' })
        }
      },
    }
  }, [comments, account, author, editor, documentId, add])
}
