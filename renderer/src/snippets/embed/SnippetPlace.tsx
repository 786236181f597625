// A saved piece that stands live in a text, of a document as of a page on a desk.
import type { Editor, JSONContent } from '@tiptap/core'
import { prepareTree } from '../../lib/richText/body.ts'
import { openSnippetSession } from '../dialogs.ts'
import styles from './embed.module.css'
import { SnippetEmbed } from './lazyEmbed.tsx'

interface SnippetPlaceProps {
  editor: Editor
  attrs: Readonly<Record<string, unknown>>
  getPos: () => number | undefined
}

export function SnippetPlace({ editor, attrs, getPos }: SnippetPlaceProps) {
  const id = typeof attrs.snippetId === 'string' ? attrs.snippetId : ''
  const placeOf = () => {
    const at = getPos()
    const node = at === undefined ? null : editor.state.doc.nodeAt(at)
    return at === undefined || !node ? null : { at, node }
  }
  return (
    <div className={styles.place}>
      <SnippetEmbed
        snippetId={id}
        showChrome={attrs.showChrome === true}
        onOpenOriginal={(snippet) => openSnippetSession(snippet.id)}
        {...(editor.isEditable && {
          onShowChromeChange: (showChrome: boolean) => {
            const place = placeOf()
            if (place) editor.view.dispatch(editor.state.tr.setNodeMarkup(place.at, undefined, { ...place.node.attrs, showChrome }))
          },
          onDetach: (content) => {
            const place = placeOf()
            if (!place || !content.length) return
            const own = prepareTree({ type: 'doc', content: structuredClone(content) as JSONContent[] }, editor.schema).content ?? []
            editor
              .chain()
              .focus()
              .insertContentAt({ from: place.at, to: place.at + place.node.nodeSize }, own)
              .run()
          },
        })}
      />
    </div>
  )
}
