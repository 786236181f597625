// The editor behind a document. It reports each change as a function that reads the text as it was then, so that typing never waits
// for a long document to be put together.
import { type AnyExtension, Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { onFlush } from '../lib/link/flush.ts'
import { openMentionAddress } from '../lib/mentions/openMention.ts'
import { inputOf } from '../lib/pastePayload/clipboardForms.ts'
import { takeOwnCopy } from '../lib/pastePayload/intoText.ts'
import { emptyTree, prepareTree, treeOfBody } from '../lib/richText/body.ts'
import { copiedMarkup } from '../lib/richText/copiedMarkup.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { readOfficeMarkup } from '../lib/richText/officeMarkup.ts'
import richText from '../lib/richText/richText.module.css'
import { sanitizeHtml } from '../lib/services/sanitizeHtml.ts'
import { acceptDrag, takeDrop, takeTexts } from './drops.ts'
import { keepCaretInSight } from './extensions/caretInSight.ts'
import { commentDecorations } from './extensions/commentDecorations.ts'
import { docSearch } from './extensions/docSearch.ts'
import { zvFocusBlock } from './extensions/focusBlock.ts'
import { pagePagination } from './extensions/pagination.ts'
import { slashCommand } from './extensions/slashCommand.ts'
import { goToNamedHeading, insertParts } from './extensions/tableOfContents.ts'
import { trackChanges } from './extensions/trackChanges.ts'
import { fileOfLink, openFileLink } from './fileLinks.ts'
import { keepSteps, recallSteps } from './keptSteps.ts'
import { mentionQuery } from './mentions/mentionQuery.ts'
import { embedPlaces, OfficeEmbedView, SnippetEmbedView, WidgetEmbedView } from './nodes/embeds.tsx'
import { ContentsView, FootnoteView } from './nodes/index.ts'
import { takeLargeTable } from './pasteLargeTable.ts'
import { comingPaste, finishPaste, storePaste, takeLongText } from './pasteLongText.ts'
import { pasteRows } from './pasteText.ts'
import { describePicture, pictureAt, takePictures } from './pictures.ts'
import { clearFormattingKey } from './textStyle.ts'

export interface DocEditorOptions {
  documentId: string
  body: unknown
  readOnly: boolean
  /** `paste`: settles when a long text has come in to its end. */
  onChange: (doc: Node, paste?: Promise<void>) => void
  /** Of a text that several people write in: it brings the text, its steps and the others' carets. */
  shared?: readonly AnyExtension[] | undefined
}

export function useDocEditor({ documentId, body, readOnly, onChange, shared }: DocEditorOptions): Editor {
  const change = useRef(onChange)
  change.current = onChange
  // Made and ended here: the library's own hook gives up an editor that a busy window draws late, and goes on with an empty one.
  const [editor] = useState(() => {
    const made: Editor = new Editor({
      element: null,
      editable: !readOnly,
      // Nobody listens to it, and it works out at every key what was deleted.
      enableCoreExtensions: { delete: false },
      extensions: buildDocEditorExtensions({
        ownHistory: shared !== undefined,
        more: [
          ...(shared ?? []),
          slashCommand,
          docSearch,
          copiedMarkup,
          zvFocusBlock,
          pagePagination,
          commentDecorations,
          trackChanges,
          insertParts,
          clearFormattingKey,
          mentionQuery,
          ContentsView,
          FootnoteView,
          embedPlaces,
          WidgetEmbedView,
          OfficeEmbedView,
          SnippetEmbedView,
        ],
      }),
      editorProps: {
        attributes: {
          class: richText.text ?? '',
          'aria-label': 'Document text',
          role: 'textbox',
          'aria-multiline': 'true',
          'data-testid': 'doc-text',
        },
        // Parsed as it came, foreign markup would load its pictures and ask to run its handlers.
        transformPastedHTML: (html) => readOfficeMarkup(sanitizeHtml(html)),
        handlePaste(view, { clipboardData: data }) {
          // With Shift held, words alone are wanted; the editor knows, and tells nobody.
          const isPlain = (view as unknown as { input?: { shiftKey?: boolean } }).input?.shiftKey
          if (!isPlain && data && takeLargeTable(made, inputOf(data))) return true
          if (!isPlain && takeOwnCopy(made, data)) return true
          if (takePictures(made, data)) return true
          return !!data && !isPlain && !data.getData('text/html') && pasteRows(made, data.getData('text/plain'))
        },
        handleDrop: (view, event, _slice, moved) => {
          if (!moved && takeDrop(made, event, documentId)) return true
          const at = view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos
          return takePictures(made, event.dataTransfer, at) || takeTexts(made, event.dataTransfer, at)
        },
        handleDOMEvents: {
          paste(view, event) {
            // Before the editor reads all of it.
            const isPlain = (view as unknown as { input?: { shiftKey?: boolean } }).input?.shiftKey
            if (isPlain || !takeLongText(made, event.clipboardData)) return false
            event.preventDefault()
            return true
          },
          dblclick(view, event) {
            const picture = event.target instanceof HTMLImageElement ? event.target : null
            if (!picture || !made.isEditable) return false
            void describePicture(made, view.posAtDOM(picture, 0))
            return true
          },
          // The menu that follows is about the picture.
          contextmenu(view, { target }) {
            const picture = target instanceof HTMLImageElement ? pictureAt(made, view.posAtDOM(target, 0)) : null
            if (picture) made.chain().focus(null, { scrollIntoView: false }).setNodeSelection(picture.position).run()
            return false
          },
          dragover: (_view, event) => acceptDrag(made, event),
          click(_view, event) {
            const link = event.target instanceof Element ? event.target.closest('a') : null
            if (!link) return false
            // Following it would replace the whole window.
            event.preventDefault()
            const address = link.getAttribute('href') ?? ''
            if (openMentionAddress(address)) return true
            if (address.startsWith('#')) return goToNamedHeading(made, address)
            const file = fileOfLink(address)
            if (file) {
              void openFileLink(file)
              return true
            }
            if ((event.ctrlKey || event.metaKey || !made.isEditable) && /^(?:https?|mailto):/i.test(address))
              window.open(address, '_blank', 'noopener')
            return false
          },
        },
      },
      onBeforeCreate({ editor: own }) {
        if (!shared) own.options.content = prepareTree(treeOfBody(body) ?? emptyTree(), own.schema)
      },
      // The line that the editor adds to write on below a list or picture is nobody's change.
      onUpdate: ({ editor: own, transaction }) => transaction.docChanged && change.current(own.state.doc, comingPaste(own)),
    })
    made.on('transaction', ({ transaction }) => transaction.getMeta('paste') && keepCaretInSight(made))
    // Before it is on the screen, it keeps no steps.
    if (!shared && !readOnly)
      made.once('mount', () => {
        recallSteps(documentId, made)
        made.on('transaction', () => keepSteps(documentId, made.state))
      })
    return made
  })
  // While whoever saves the text still listens.
  useLayoutEffect(() => () => finishPaste(editor), [editor])
  useEffect(() => {
    const store = (doc: Node) => {
      change.current(doc)
      return settleDocument(documentId)
    }
    return onFlush(() => storePaste(editor, store))
  }, [editor, documentId])
  useEffect(() => () => editor.destroy(), [editor])
  useEffect(() => {
    if (editor.isEditable === readOnly) editor.setEditable(!readOnly, false)
  }, [editor, readOnly])
  return editor
}
