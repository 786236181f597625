// The saved pieces of one kind, to insert one or to remove it.
import { useEffect, useState } from 'react'
import type { Snippet, SnippetKind } from '../../../../shared/records/snippet.ts'
import { api } from '../../lib/api/index.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import styles from './SnippetPicker.module.css'

export interface SnippetPickerProps {
  kind: SnippetKind
  /** What is in it, on one line. */
  wordsOf: (snippet: Snippet) => string
  onPick: (snippet: Snippet) => void
  onClose: () => void
  testid: string
}

export function SnippetPicker({ kind, wordsOf, onPick, onClose, testid }: SnippetPickerProps) {
  const [snippets, setSnippets] = useState<readonly Snippet[] | null>(null)
  const [fault, setFault] = useState('')
  const [query, setQuery] = useState('')
  useEffect(() => {
    api.snippets.list({ kinds: [kind] }).then(setSnippets, () => setFault('The saved snippets could not be read.'))
  }, [kind])
  const wanted = query.trim().toLowerCase()
  const shown = (snippets ?? []).filter((one) =>
    [one.name, one.description, ...one.tags, wordsOf(one)].join(' ').toLowerCase().includes(wanted),
  )
  const remove = async ({ id, name }: Snippet) => {
    const answer = await api.snippets.delete(id).catch(() => ({ ok: false }))
    if (answer.ok) setSnippets((list) => list?.filter((one) => one.id !== id) ?? null)
    setFault(answer.ok ? '' : `“${name}” could not be deleted.`)
  }
  const empty = wanted ? 'Nothing matches that search.' : 'No saved snippets yet. Select something and choose “Save as snippet”.'
  const said = fault || (!snippets ? 'Loading…' : !shown.length && empty)
  return (
    <Dialog
      title="Saved snippets"
      width={520}
      z={260}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
    >
      <input
        autoFocus
        type="search"
        className={`zv-field ${styles.field}`}
        aria-label="Search snippets"
        placeholder="Search name, tags or contents…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <ul className={styles.list} data-testid={testid}>
        {said && <li className={styles.said}>{said}</li>}
        {shown.map((snippet) => (
          <li key={snippet.id}>
            <Row
              icon="bookmark"
              label={snippet.name}
              detail={wordsOf(snippet) || undefined}
              onClick={() => {
                onClose()
                onPick(snippet)
              }}
            />
            <IconButton icon="delete" label={`Delete ${snippet.name}`} small onClick={() => void remove(snippet)} />
          </li>
        ))}
      </ul>
    </Dialog>
  )
}
