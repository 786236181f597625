// Find and replace, above the text it looks through.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { findTextMatches, refusalOfPattern } from '../../../../shared/findText.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { tabToReplacement } from '../../lib/kit/tabToReplacement.ts'
import { countKeptInNotes, getSearchPosition, showMatch, wordsOfNote } from '../extensions/docSearch.ts'
import { useDocSession } from '../session.ts'
import styles from './FindBar.module.css'

export interface FindRequest {
  withReplace: boolean
}

interface FindBarProps {
  /** A new one each time that the user asks for it. */
  request: FindRequest
  onClose: () => void
}

const LONG_TEXT = 200_000

export function FindBar({ request, onClose }: FindBarProps) {
  const { editor, readOnly, page } = useDocSession()
  const field = useRef<HTMLInputElement>(null)
  const replacementField = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState(() => {
    const { from, to } = editor.state.selection
    const words = editor.state.doc.textBetween(from, to, '\n')
    return words.length < 100 && !words.includes('\n') ? words : ''
  })
  const [replaces, setReplaces] = useState(false)
  const [replacement, setReplacement] = useState('')
  const [caseSensitive, setCaseSensitive] = useState(false)
  const [wholeWord, setWholeWord] = useState(false)
  const [regex, setRegex] = useState(false)
  const [replaced, setReplaced] = useState(0)
  const [position, setPosition] = useState({ count: 0, index: 0, kept: 0, note: '' })

  useEffect(() => {
    field.current?.focus()
    field.current?.select()
    if (request.withReplace) setReplaces(true)
  }, [request])
  useEffect(
    () => () => {
      if (!editor.isDestroyed) editor.commands.clearSearch()
    },
    [editor],
  )
  /** Marking every "w" of a book takes longer than typing the next letter. */
  const waiting = useRef<(() => void) | null>(null)
  useEffect(() => {
    const search = () => {
      waiting.current = null
      editor.commands.setSearch(query, { caseSensitive, wholeWord, regex })
    }
    if (editor.state.doc.content.size < LONG_TEXT) return search()
    waiting.current = search
    const timer = setTimeout(() => waiting.current?.(), 150)
    return () => clearTimeout(timer)
  }, [editor, query, caseSensitive, wholeWord, regex])
  useEffect(() => {
    const update = () =>
      setPosition((before) => {
        const next = { ...getSearchPosition(editor), kept: countKeptInNotes(editor), note: wordsOfNote(editor) }
        const { count, index, kept, note } = before
        return count === next.count && index === next.index && kept === next.kept && note === next.note ? before : next
      })
    update()
    editor.on('transaction', update)
    return () => void editor.off('transaction', update)
  }, [editor])

  const go = (back: boolean) => {
    waiting.current?.()
    const isFound = back ? editor.commands.findPrev() : editor.commands.findNext()
    if (isFound) showMatch(editor)
    return isFound
  }
  const replaceOne = () => {
    waiting.current?.()
    editor.commands.replaceCurrent(replacement)
    if (!go(false)) field.current?.focus()
  }
  const replaceAll = () => {
    waiting.current?.()
    setReplaced(getSearchPosition(editor).count - countKeptInNotes(editor))
    editor.commands.replaceAllMatches(replacement)
    // The button has nothing left to do, and would take the focus along.
    field.current?.focus()
  }
  const showReplacement = (on: boolean) => {
    flushSync(() => setReplaces(on))
    const next = on && query ? replacementField : field
    next.current?.focus()
  }
  const close = () => {
    onClose()
    // At once: the command waits for the next picture, and takes the keyboard from what is opened until then.
    editor.view.focus()
    editor.commands.scrollIntoView()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.nativeEvent.isComposing || tabToReplacement(event)) return
    if (event.key === 'Escape') close()
    else if (event.key === 'Enter' && event.target === field.current) go(event.shiftKey)
    else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) replaceOne()
    else return
    event.preventDefault()
  }
  const refusal = regex && query ? refusalOfPattern(query, caseSensitive) : null
  const { count, index, kept, note } = position
  const isIn = (text = '') => findTextMatches(text, query, { caseSensitive, wholeWord, regex }).length > 0
  const around = (['header', 'footer'] as const).filter((name) => isIn(page[name]?.text))
  const shown = !query
    ? ''
    : refusal
      ? 'Not searched'
      : replaced && count === kept && !index
        ? `${replaced} replaced`
        : count
          ? `${index || '–'} of ${count}`
          : 'Not found'
  const option = (label: string, icon: string, on: boolean, set: (next: boolean) => void, disabled = false) => (
    <IconButton icon={icon} label={label} small on={on} disabled={disabled} onClick={() => set(!on)} />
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
          aria-invalid={!!refusal || undefined}
          onChange={(event) => {
            setReplaced(0)
            setQuery(event.target.value)
          }}
        />
        <span aria-live="polite">{shown}</span>
        <IconButton icon="keyboard_arrow_up" label="Previous match" small disabled={!count} onClick={() => go(true)} />
        <IconButton icon="keyboard_arrow_down" label="Next match" small disabled={!count} onClick={() => go(false)} />
        {option('Match case', 'match_case', caseSensitive, setCaseSensitive)}
        {option('Whole words', 'match_word', wholeWord && !regex, setWholeWord, regex)}
        {option('Regular expression', 'regular_expression', regex, setRegex)}
        {!readOnly && option('Replace', 'find_replace', replaces, showReplacement)}
        <IconButton icon="close" label="Close" small onClick={close} />
      </div>
      {refusal && <p role="status">{refusal}</p>}
      {replaces && !readOnly && (
        <div>
          <input
            ref={replacementField}
            className="zv-field"
            aria-label="Replace with"
            placeholder="Replace with"
            value={replacement}
            onChange={(event) => setReplacement(event.target.value)}
          />
          <Button small disabled={!count} onClick={replaceOne}>
            Replace
          </Button>
          <Button small disabled={!count} onClick={replaceAll}>
            Replace all
          </Button>
        </div>
      )}
      {/* Below the buttons, which stay where they are from one match to the next. */}
      {note && <p role="status">In a footnote: “{note}”</p>}
      {around.length > 0 && <p role="status">Also in the {around.join(' and the ')}: see “Header and footer” under Layout.</p>}
      {replaces && !readOnly && kept > 0 && (
        <p role="status">
          {kept === 1 ? '1 match in a footnote or code stays as it is' : `${kept} matches in footnotes or code stay as they are`} while you
          suggest changes.
        </p>
      )}
    </search>
  )
}
