// A Markdown file outside the workspace, edited in place.
import { Editor } from '@tiptap/core'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import richText from '../../lib/richText/richText.module.css'
import { sanitizeHtml } from '../../lib/services/sanitizeHtml.ts'
import { useCalm } from '../../lib/unsaved.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './ExternalMdEditorView.module.css'
import { ExternalFile, type FileState } from './externalFile.ts'
import { SourceBlock } from './sourceBlocks.ts'

const WORDS = {
  loading: 'Loading…',
  clean: 'Saved to file',
  dirty: 'Editing…',
  saving: 'Saving…',
  changed: 'Changed by another program',
} as const

/** Where a link of the file at `path` leads. */
function placeBeside(path: string, link: string): string {
  return decodeURIComponent(new URL(link, `file://${path.split('/').map(encodeURIComponent).join('/')}`).pathname)
}

const makeEditor = (path: string) =>
  new Editor({
    element: null,
    extensions: buildDocEditorExtensions({ placeholder: 'Write something', breaks: false, more: [SourceBlock] }),
    editorProps: {
      attributes: { class: richText.text ?? '', role: 'textbox', 'aria-multiline': 'true', 'aria-label': 'File text' },
      transformPastedHTML: sanitizeHtml,
      handleDOMEvents: {
        click(_view, event) {
          const link = event.target instanceof Element ? event.target.closest('a') : null
          if (!link) return false
          // Following a link would replace the whole window.
          event.preventDefault()
          const address = link.getAttribute('href') ?? ''
          const file = /^(?![a-z][a-z\d+.-]*:|#)[^?#]+\.md(?=$|#)/i.exec(address)?.[0]
          if (file) useViewStore.getState().go({ kind: 'mdext', path: placeBeside(path, file) })
          else if ((event.ctrlKey || event.metaKey) && /^(?:https?|mailto):/i.test(address)) window.open(address, '_blank', 'noopener')
          return !!file
        },
      },
    },
  })

export default function ExternalMdEditorView({ path }: { path: string }) {
  return <OpenFile key={path} path={path} />
}

function OpenFile({ path }: { path: string }) {
  const place = useRef<HTMLDivElement>(null)
  const [editor] = useState(() => makeEditor(path))
  const [state, setState] = useState<FileState>({ at: 'loading' })
  const file = useRef<ExternalFile | null>(null)
  const isTyping = useCalm(state.at === 'dirty') && state.at !== 'changed'

  useEffect(() => () => editor.destroy(), [editor])
  useLayoutEffect(() => {
    const own = place.current
    if (!own) return
    editor.mount(own)
    file.current = new ExternalFile(path, editor, setState)
    return () => {
      file.current?.close()
      editor.unmount()
    }
  }, [editor, path])

  const name = path.split('/').at(-1) ?? path
  const failed = state.at === 'load-error'
  return (
    <div className={styles.view}>
      <header className={styles.head}>
        <SymbolIcon name="markdown" size={20} />
        <span>
          <h1>{name}</h1>
          <small>{path}</small>
        </span>
        {state.at === 'error' ? (
          <span role="status" className={styles.failed} title={state.message}>
            Save failed: {state.message}
          </span>
        ) : (
          !failed && (
            <span role="status" className={styles.state}>
              {WORDS[isTyping ? 'dirty' : (state.at as keyof typeof WORDS)]}
            </span>
          )
        )}
      </header>
      {state.at === 'changed' && (
        <div role="alert" className={styles.changed}>
          <p>Another program has changed this file. Nothing has been overwritten.</p>
          <Button small onClick={() => file.current?.takeTheirs()}>
            Load the file again
          </Button>
          <Button small onClick={() => void file.current?.keepMine()}>
            Keep mine
          </Button>
        </div>
      )}
      {failed && (
        <EmptyState
          icon="error"
          title="Cannot open this document"
          action={<Button onClick={() => void file.current?.load()}>Retry</Button>}
        >
          {state.message}
        </EmptyState>
      )}
      <div className={styles.scroller} hidden={failed}>
        <div ref={place} className={styles.text} />
      </div>
    </div>
  )
}
