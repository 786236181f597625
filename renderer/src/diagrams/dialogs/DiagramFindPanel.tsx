// Finds and replaces text, while the diagram stays usable.
import { type KeyboardEvent, useMemo, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { tabToReplacement } from '../../lib/kit/tabToReplacement.ts'
import { findText, replaceAll } from '../actions/find.ts'
import { focusNode } from '../actions/shapes.ts'
import { type DiagramSession, pageOf, useDiagramAtRest } from '../editor/session.ts'
import { selectionOf } from '../graph/graph.ts'
import styles from './dialogs.module.css'

export function DiagramFindPanel({ session, onClose }: { session: DiagramSession; onClose: () => void }) {
  const [query, setQuery] = useState('')
  const [replacement, setReplacement] = useState('')
  const [caseSensitive, setCaseSensitive] = useState(false)
  const [index, setIndex] = useState(0)
  const [message, setMessage] = useState('')
  const page = useDiagramAtRest(pageOf)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page holds other texts
  const results = useMemo(() => findText(session, query, { caseSensitive }), [session, query, caseSensitive, page])

  const moveTo = (to: number) => {
    if (!results.length) return
    const next = ((to % results.length) + results.length) % results.length
    setIndex(next)
    const found = results[next]
    if (found?.kind === 'node') focusNode(session, found.id)
    else if (found) session.select(selectionOf([], [found.id]))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (tabToReplacement(event)) return
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && !event.nativeEvent.isComposing) moveTo(index + (event.shiftKey ? -1 : 1))
  }
  return (
    <section className={styles.find} aria-label="Find in this page" data-testid="diagram-find">
      <div>
        <input
          className="zv-field"
          // biome-ignore lint/a11y/noAutofocus: it opens for typing, and goes with Escape
          autoFocus
          placeholder="Find text in shapes and lines"
          value={query}
          onKeyDown={onKeyDown}
          onChange={(event) => {
            setQuery(event.target.value)
            setIndex(0)
            setMessage('')
          }}
        />
        <small>{query && `${results.length ? index + 1 : 0}/${results.length}`}</small>
        <IconButton icon="keyboard_arrow_up" label="Previous" small onClick={() => moveTo(index - 1)} />
        <IconButton icon="keyboard_arrow_down" label="Next" small onClick={() => moveTo(index + 1)} />
        <IconButton icon="close" label="Close" small onClick={onClose} />
      </div>
      {!session.readOnly && (
        <div>
          <input
            className="zv-field"
            placeholder="Replace with"
            value={replacement}
            onKeyDown={(event) => (event.key === 'Escape' ? onKeyDown(event) : event.stopPropagation())}
            onChange={(event) => setReplacement(event.target.value)}
          />
          <Button
            disabled={!query}
            onClick={() => {
              const count = replaceAll(session, query, replacement, { caseSensitive })
              setMessage(`Replaced ${counted(count, 'occurrence')}.`)
            }}
          >
            Replace all
          </Button>
        </div>
      )}
      <Check checked={caseSensitive} label="Match case" onChange={setCaseSensitive} />
      {message && <p role="status">{message}</p>}
    </section>
  )
}
