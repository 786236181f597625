// Find and replace, above the text it looks through.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { isValidSearchPattern } from '../../../../shared/docs/findText.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { getSearchPosition } from '../extensions/docSearch.ts'
import { useDocSession } from '../session.ts'
import styles from './FindBar.module.css'

interface FindBarProps {
  /**
   * Shows the replace row, though a read-only session hides that row even when this is set.
   */
  withReplace: boolean
  onClose: () => void
}

/**
 * The bar holds just the words and options; the search itself lives in the editor. The query goes
 * in through setSearch, and the count and index come back through getSearchPosition after each
 * transaction, so the numbers follow edits made in the text as well as moves made from here.
 */
export function FindBar({ withReplace, onClose }: FindBarProps) {
  const { editor, readOnly } = useDocSession()
  const field = useRef<HTMLInputElement>(null)
  // The initializer runs once, when the bar mounts, so selecting other words later leaves the
  // query alone. A selection of up to 99 characters within one line becomes the query. One that
  // spans two blocks gets a line break from textBetween and starts the field empty, as does one of
  // 100 characters or more.
  const [query, setQuery] = useState(() => {
    const { from, to } = editor.state.selection
    const words = editor.state.doc.textBetween(from, to, '\n')
    return words.length < 100 && !words.includes('\n') ? words : ''
  })
  const [replacement, setReplacement] = useState('')
  const [caseSensitive, setCaseSensitive] = useState(false)
  const [wholeWord, setWholeWord] = useState(false)
  const [regex, setRegex] = useState(false)
  const [position, setPosition] = useState({ count: 0, index: 0 })

  useEffect(() => {
    field.current?.focus()
    field.current?.select()
    // The editor can outlive the bar, so the search is cleared when the bar goes. If the editor
    // was destroyed first, there is nothing left to command.
    return () => {
      if (!editor.isDestroyed) editor.commands.clearSearch()
    }
  }, [editor])
  // This stands before the effect that reads the position: effects run in order, so on mount the
  // first reading already knows the initial query. The void keeps the command's result from being
  // returned to React as a cleanup.
  useEffect(
    () => void editor.commands.setSearch(query, { caseSensitive, wholeWord, regex }),
    [editor, query, caseSensitive, wholeWord, regex],
  )
  // Transactions also come from plain typing and cursor moves. Handing back the former object when
  // both numbers are equal lets React skip the render for those.
  useEffect(() => {
    const update = () =>
      setPosition((before) => {
        const next = getSearchPosition(editor)
        return before.count === next.count && before.index === next.index ? before : next
      })
    update()
    editor.on('transaction', update)
    return () => void editor.off('transaction', update)
  }, [editor])

  const go = (back: boolean) => (back ? editor.commands.findPrev() : editor.commands.findNext())
  // With index 0 or an empty selection nothing is replaced and the press just moves on to the next
  // match; a later press can then replace it. After a replacement it moves on too, so repeated
  // presses walk through the text.
  const replaceOne = () => {
    // Only a match is replaced, never other selected words.
    if (getSearchPosition(editor).index && !editor.state.selection.empty) editor.commands.replaceCurrent(replacement)
    go(false)
  }
  const close = () => {
    onClose()
    editor.commands.focus()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Keys typed in the bar must not reach the key handlers of the components around it, so this
    // comes before every early return.
    event.stopPropagation()
    // While an input method is composing, Enter and Escape belong to it and not to the bar.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape') close()
    else if (event.key === 'Enter' && event.target === field.current) go(event.shiftKey)
    else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) replaceOne()
    else return
    // Reached for handled keys alone. Enter on a button returns above, so the button still gets
    // its ordinary click.
    event.preventDefault()
  }
  const isBroken = regex && !!query && !isValidSearchPattern(query, caseSensitive)
  const { count, index } = position
  // The order of the cases matters, since a broken pattern should not read as “Not found”. With 12
  // matches and index 3 it shows “3 of 12”; with index 0, where no match is the current one, “– of
  // 12”.
  const shown = !query ? '' : isBroken ? 'Not a pattern' : count ? `${index || '–'} of ${count}` : 'Not found'
  const option = (label: string, icon: string, on: boolean, set: (next: boolean) => void) => (
    <IconButton icon={icon} label={label} small on={on} onClick={() => set(!on)} />
  )
  return (
    <search className={styles.bar} aria-label="Find in this document" data-testid="doc-find" onKeyDown={onKeyDown}>
      <div>
        <input
          ref={field}
          className="zv-field"
          aria-label="Find"
          placeholder="Find"
          value={query}
          aria-invalid={isBroken || undefined}
          onChange={(event) => setQuery(event.target.value)}
        />
        <span aria-live="polite">{shown}</span>
        <IconButton icon="keyboard_arrow_up" label="Previous match" small disabled={!count} onClick={() => go(true)} />
        <IconButton icon="keyboard_arrow_down" label="Next match" small disabled={!count} onClick={() => go(false)} />
        {option('Match case', 'match_case', caseSensitive, setCaseSensitive)}
        {option('Whole words', 'match_word', wholeWord, setWholeWord)}
        {option('Regular expression', 'regular_expression', regex, setRegex)}
        <IconButton icon="close" label="Close" small onClick={close} />
      </div>
      {withReplace && !readOnly && (
        <div>
          <input
            className="zv-field"
            aria-label="Replace with"
            placeholder="Replace with"
            value={replacement}
            onChange={(event) => setReplacement(event.target.value)}
          />
          <Button small disabled={!count} onClick={replaceOne}>
            Replace
          </Button>
          <Button small disabled={!count} onClick={() => editor.commands.replaceAllMatches(replacement)}>
            Replace all
          </Button>
        </div>
      )}
    </search>
  )
}
