// The comments of a stored document: loaded, shown at their words, written and answered.
import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { parseCommentAnchor } from '../../../../shared/liveDocuments/commentAnchors.ts'
import type { DocComment } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { addComments } from '../../lib/documents/officeFiles.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askUntilUsed, NEW_COMMENT, tell } from '../../lib/prompt/prompts.ts'
import { hearCaret } from '../../lib/richText/heardCaret.ts'
import { canOthersChange } from '../../lib/services/othersOnDesk.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { everyCommentRange, hasLostWords } from '../extensions/commentDecorations.ts'
import type { DocCommenting, DocReply } from '../panes/CommentsPane.tsx'
import { commentTextIndex, makeCommentAnchor, placeOfAnchor, placeWithin } from './anchors.ts'
import { type FiledStep, filedBy, noteFiled } from './filedStep.ts'

const PAUSE = 500

const asReply = ({ id, author, createdAt, body }: DocComment): DocReply => ({ id, author: author || 'You', createdAt, body, you: true })

export function useDocComments(documentId: string, editor: Editor | null): DocCommenting {
  const [comments, setComments] = useState<readonly DocComment[]>([])
  const account = useAccountStore((state) => state.account)
  const author = account?.name || account?.email.split('@')[0] || 'You'
  // The others on a shared desk or in an organisation have the document, but not what is noted beside it.
  const isAmongOthers = useNodeStore(({ activeTaskId }) => canOthersChange(activeTaskId ?? ''))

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

  /** Where a comment stands is kept with it, so that its words are found again when the document is next opened. */
  const keepAnchor = useCallback((id: string, anchor: string) => {
    setComments((list) => list.map((one) => (one.id === id ? { ...one, anchor } : one)))
    api.documents.setCommentAnchor(id, anchor).catch((error) => console.warn('[docs] the place of a comment was not kept', error))
  }, [])
  useEffect(() => {
    if (!editor || editor.isDestroyed) return
    const starters = comments.filter(({ parentId, anchor }) => !parentId && anchor)
    const index = starters.length ? commentTextIndex(editor.state.doc) : null
    const shown = everyCommentRange(editor.state)
    const ranges = starters.flatMap((comment) => {
      const state = comment.resolved ? ('resolved' as const) : ('open' as const)
      const here = shown.get(comment.id)
      if (here) return [{ id: comment.id, ...here, state }]
      // Words that say the same elsewhere are not what it is about.
      if (hasLostWords(editor.state, comment.id)) return [{ id: comment.id, from: 0, to: 0, state }]
      const found = index && placeOfAnchor(index, comment.anchor)
      return found ? [{ id: comment.id, from: found.from, to: found.to, state }] : []
    })
    if (!ranges.length && !shown.size) return
    hearCaret(editor.view)
    editor.commands.setCommentRanges(ranges)
  }, [editor, comments])

  const latest = useRef(comments)
  latest.current = comments
  useEffect(() => {
    if (!editor) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let kept: unknown = null
    const keepAll = () => {
      const ranges = editor.isDestroyed ? null : everyCommentRange(editor.state)
      // Of a long text the whole is read, which a moved cursor is no reason for.
      if (!ranges?.size || kept === editor.state.doc) return
      kept = editor.state.doc
      const index = commentTextIndex(editor.state.doc)
      for (const [id, { from, to }] of ranges) {
        const anchor = JSON.stringify(makeCommentAnchor(index, from, to))
        if (latest.current.some((one) => one.id === id && one.anchor !== anchor)) keepAnchor(id, anchor)
      }
    }
    const later = () => {
      clearTimeout(timer)
      timer = setTimeout(keepAll, PAUSE)
    }
    editor.on('transaction', later)
    return () => {
      clearTimeout(timer)
      editor.off('transaction', later)
    }
  }, [editor, keepAnchor])

  useEffect(() => {
    if (!editor) return
    const follow = async ({ comments: filed, isThere }: FiledStep) => {
      const shown = new Set(latest.current.map(({ id }) => id))
      const ids = new Set(filed.map(({ id }) => id))
      // What was answered here stays with its answers.
      const answered = new Set(latest.current.flatMap(({ id, parentId }) => (parentId && !ids.has(id) ? parentId : [])))
      const changed = filed.filter(({ id, parentId }) => (isThere ? !shown.has(id) : !answered.has(parentId ?? id)))
      const gone = new Set(changed.map(({ id }) => id))
      setComments((list) => (isThere ? [...list, ...changed] : list.filter(({ id }) => !gone.has(id))))
      for (const comment of changed) await (isThere ? api.documents.addComment(comment) : api.documents.removeComment(comment.id))
    }
    const onTransaction = ({ transaction }: { transaction: Transaction }) => {
      for (const step of filedBy(transaction)) {
        follow(step).catch((error) => console.error('[docs] the comments of a file could not follow its words', error))
      }
    }
    editor.on('transaction', onTransaction)
    return () => void editor.off('transaction', onTransaction)
  }, [editor])

  /** False when it could not be stored: then its text must stay where it was written. */
  const add = useCallback(async (draft: Parameters<typeof api.documents.addComment>[0]) => {
    try {
      const stored = await api.documents.addComment(draft)
      setComments((list) => [...list, stored])
      return true
    } catch (error) {
      console.error('[docs] a comment could not be stored', error)
      showNotice({ text: 'The comment could not be saved. Please try again.', icon: 'warning' }, 8000)
      return false
    }
  }, [])

  return useMemo(() => {
    return {
      threads: comments
        .filter(({ parentId }) => !parentId)
        .map((comment) => ({
          ...asReply(comment),
          resolved: comment.resolved,
          ...(isAmongOthers && { where: 'Only you see this' }),
          replies: comments.filter(({ parentId }) => parentId === comment.id).map(asReply),
        })),
      async onAdd() {
        if (!editor) return
        const { empty, from, to } = editor.state.selection
        if (empty) {
          const body = 'Highlight the passage the comment is about, then add the comment.'
          await tell({ title: 'Select some text first', body, confirmLabel: 'OK' })
          return
        }
        const anchor = JSON.stringify(makeCommentAnchor(commentTextIndex(editor.state.doc), from, to))
        await askUntilUsed(NEW_COMMENT, (body) => add({ docId: documentId, body, author, anchor }))
      },
      async onFile(given, place) {
        if (!editor) return
        const index = commentTextIndex(editor.state.doc)
        try {
          const stored = await addComments(documentId, given, (anchor) => {
            const found = placeWithin(index, parseCommentAnchor(anchor), place)
            return found ? JSON.stringify(makeCommentAnchor(index, found.from, found.to)) : anchor
          })
          setComments((list) => [...list, ...stored])
          if (!editor.isDestroyed) editor.view.dispatch(noteFiled(editor.state, stored))
        } catch (error) {
          console.error('[docs] the comments of a file could not be stored', error)
          showNotice({ text: 'The comments of the file could not be saved.', icon: 'warning' }, 8000)
        }
      },
      onReply: (parentId, body) => add({ docId: documentId, body, author, parentId }),
      async onResolve(id, resolved) {
        try {
          await api.documents.resolveComment(id, resolved)
          setComments((list) => list.map((one) => (one.id === id ? { ...one, resolved } : one)))
        } catch (error) {
          console.error('[docs] a comment could not be changed', error)
          showNotice({ text: 'The comment could not be changed. Please try again.', icon: 'warning' }, 8000)
        }
      },
      onJump(id) {
        const comment = comments.find((one) => one.id === id)
        if (!editor || !comment) return
        const found = everyCommentRange(editor.state).get(id) ?? placeOfAnchor(commentTextIndex(editor.state.doc), comment.anchor)
        if (found) editor.chain().focus().setTextSelection(found).scrollIntoView().run()
        else if (comment.anchorId) {
          const mark = editor.view.dom.querySelector(`[data-comment-id="${CSS.escape(comment.anchorId)}"]`)
          mark?.scrollIntoView({ behavior: 'smooth', block: 'center' })
        }
      },
    }
  }, [comments, author, editor, documentId, add, isAmongOthers])
}
