// The comments of a live text at their words.
import type { Editor } from '@tiptap/core'
import { useEffect, useMemo, useRef } from 'react'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { askUntilUsed, NEW_COMMENT, tell } from '../../lib/prompt/prompts.ts'
import { hearCaret } from '../../lib/richText/heardCaret.ts'
import { newCommentId, useLiveComments } from '../../liveDocuments/index.ts'
import { commentTextIndex } from '../comments/anchors.ts'
import type { DocCommenting } from '../panes/CommentsPane.tsx'
import { findShared, makeSharedAnchor } from './sharedAnchors.ts'
import { useEarlierComments } from './useEarlierComments.ts'

/**
 * Joins the shared comments with the private ones from before, marks their words in the editor and
 * hands the pane its actions. After an edit the places are looked up again, at most once in each
 * pause of this many milliseconds. Anchors whose words were found elsewhere are written back on
 * the way, which changes the list and runs the effect again. Adding, sharing and jumping work out
 * places from the text as it stands at that moment, not from the ranges drawn last.
 */
const PAUSE = 300

export function useSharedComments(meta: LiveDocMeta, editor: Editor | null): DocCommenting {
  const { comments, threads, add, keepAnchor, acts } = useLiveComments(meta)
  const earlier = useEarlierComments(meta.id)
  const all = useMemo(() => [...comments, ...earlier.comments], [comments, earlier.comments])
  const mayWrite = meta.role !== 'viewer'
  /** Anchors that were mended, each once: the answer changes the list, which leads here again. */
  const mended = useRef(new Set<string>())

  useEffect(() => {
    if (!editor || editor.isDestroyed) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = () => {
      timer = undefined
      if (editor.isDestroyed) return
      // Replies have no place of their own; they belong to the words of their starter.
      const starters = all.filter(({ parentId, anchor }) => !parentId && anchor)
      const index = starters.length ? commentTextIndex(editor.state.doc) : null
      const ranges = starters.flatMap((comment) => {
        const state = comment.resolved ? ('resolved' as const) : ('open' as const)
        const found = index && findShared(editor, index, comment.anchor)
        // Words that are no longer found leave an empty range at 0, so the comment keeps its entry
        // in the list without marking anything.
        if (!found) return [{ id: comment.id, from: 0, to: 0, state }]
        const key = `${comment.id} ${comment.anchor}`
        // Private comments are in "all" but not in "comments": their words are marked too, but a
        // moved anchor of theirs is not sent to the shared list. The key holds the anchor as well
        // as the id, so a comment that later gets another anchor can be mended again.
        if (found.isMoved && mayWrite && comments.some(({ id }) => id === comment.id) && !mended.current.has(key)) {
          mended.current.add(key)
          void keepAnchor(comment.id, JSON.stringify(makeSharedAnchor(editor, found.place)))
        }
        return [{ id: comment.id, ...found.place, state }]
      })
      hearCaret(editor.view)
      editor.commands.setCommentRanges(ranges)
    }
    const later = ({ transaction }: { transaction: { docChanged: boolean } }) => {
      // A running timer is kept, not started afresh: edits at 0, 100 and 250 ms lead to one run at
      // about 300 ms, and steady typing cannot put it off for ever.
      if (transaction.docChanged) timer ??= setTimeout(show, PAUSE)
    }
    show()
    editor.on('transaction', later)
    return () => {
      clearTimeout(timer)
      editor.off('transaction', later)
    }
  }, [editor, all, comments, keepAnchor, mayWrite])

  return useMemo(
    () => ({
      threads: [...earlier.threads, ...threads],
      canComment: mayWrite,
      ...(mayWrite && acts),
      ...(mayWrite && {
        onShare: (id: string) =>
          void earlier.share(id, {
            ids: new Set(comments.map((comment) => comment.id)),
            add,
            onResolve: acts.onResolve,
            // The old anchor is looked up in the present text and made anew for the shared
            // document. If its words are gone this gives null, and the comment is shared without a
            // place.
            anchorOf({ anchor }) {
              const found = editor && findShared(editor, commentTextIndex(editor.state.doc), anchor)
              return found && JSON.stringify(makeSharedAnchor(editor, found.place))
            },
          }),
      }),
      onReply: acts.onReply,
      async onAdd() {
        if (!editor) return
        const { empty, from, to } = editor.state.selection
        if (empty) {
          const body = 'Highlight the passage the comment is about, then add the comment.'
          await tell({ title: 'Select some text first', body, confirmLabel: 'OK' })
          return
        }
        // Made before the question is asked, while the selection is still the one the writer
        // meant. The id is fixed here too, so every try with the same prompt adds under the same
        // id.
        const anchor = JSON.stringify(makeSharedAnchor(editor, { from, to }))
        const id = newCommentId()
        await askUntilUsed(NEW_COMMENT, (text) => add(text, { id, anchor }))
      },
      onJump(id) {
        const comment = all.find((one) => one.id === id)
        const found = editor && comment && findShared(editor, commentTextIndex(editor.state.doc), comment.anchor)
        if (found) editor.chain().focus().setTextSelection(found.place).scrollIntoView().run()
      },
    }),
    [threads, mayWrite, acts, editor, add, comments, all, earlier],
  )
}
