// Find and replace for editors whose text lives in many separate pieces. The editor hands over the pieces, shows the match it is told
// of, and writes back what was replaced.
import { type KeyboardEvent, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { findTextMatches, refusalOfPattern, type SearchOptions, type TextMatch } from '../../../../shared/findText.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { tabToReplacement } from '../../lib/kit/tabToReplacement.ts'
import styles from './FindReplacePanel.module.css'

export interface FindRecord {
  /** The editor's own address of the text. */
  key: string
  text: string
}
export interface FindMatch extends TextMatch {
  key: string
}

export interface FindReplacePanelProps {
  /** A new list after every change of the texts. */
  records: readonly FindRecord[]
  /** Shows a match, and leaves the focus where it is. */
  onGo: (match: FindMatch) => void
  /** Absent where nothing may be changed. */
  onReplace?: (changed: FindRecord[], matches: readonly FindMatch[], replacement: string) => void
  onClose: () => void
  /** For marking all matches; without words while the pattern is not one. */
  onSearch?: (query: string, options: SearchOptions) => void
  /** What is searched: "Find in this sheet". */
  scope: string
  replace?: boolean
  /** Another one asks for the focus again: the keys were pressed while the panel was open. */
  asked?: unknown
}

/** The texts after the replacement, which is taken as typed. The last match goes first, so that the places of the others hold. */
export function replaceMatches(records: readonly FindRecord[], matches: readonly FindMatch[], replacement: string): FindRecord[] {
  const places = new Map<string, TextMatch[]>()
  for (const match of matches) {
    const own = places.get(match.key)
    if (own) own.push(match)
    else places.set(match.key, [match])
  }
  return records.flatMap(({ key, text }) => {
    const own = places.get(key)
    if (!own) return []
    const last = own.toSorted((one, other) => other.start - one.start)
    return { key, text: last.reduce((now, { start, end }) => now.slice(0, start) + replacement + now.slice(end), text) }
  })
}

export function FindReplacePanel({
  records,
  onGo,
  onReplace,
  onClose,
  onSearch,
  scope,
  replace: startsWithReplace = false,
  asked,
}: FindReplacePanelProps) {
  const field = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState('')
  // Letters appear at once, also when there are a million texts to look through.
  const query = useDeferredValue(typed)
  const [replacement, setReplacement] = useState('')
  const [caseSensitive, setCaseSensitive] = useState(false)
  const [wholeWord, setWholeWord] = useState(false)
  const [regex, setRegex] = useState(false)
  const [showsReplace, setShowsReplace] = useState(startsWithReplace)
  const isAskedFor = useRef(false)
  const [index, setIndex] = useState(0)

  const refusal = regex && query ? refusalOfPattern(query, caseSensitive) : null
  const isBroken = refusal !== null
  const options = useMemo<SearchOptions>(
    () => (regex ? { caseSensitive, regex } : { caseSensitive, wholeWord }),
    [caseSensitive, wholeWord, regex],
  )
  const matches = useMemo(() => {
    const found: FindMatch[] = []
    if (!query || isBroken) return found
    for (const { key, text } of records) for (const match of findTextMatches(text, query, options)) found.push({ key, ...match })
    return found
  }, [records, query, options, isBroken])
  const current = matches.length ? Math.min(index, matches.length - 1) : -1

  const latest = useRef({ onGo, onSearch, matches })
  latest.current = { onGo, onSearch, matches }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time it is asked for
  useEffect(() => {
    if (startsWithReplace) setShowsReplace(true)
    field.current?.focus()
    field.current?.select()
  }, [startsWithReplace, asked])
  // Only another search or a step goes to a match: the texts also change while somebody types into them.
  useEffect(() => {
    setIndex(0)
    latest.current.onSearch?.(isBroken ? '' : query, options)
    const [first] = latest.current.matches
    if (first) latest.current.onGo(first)
  }, [query, options, isBroken])

  const goTo = (next: number) => {
    if (!matches.length) return
    const at = (next + matches.length) % matches.length
    setIndex(at)
    const match = matches[at]
    if (match) onGo(match)
  }
  const [isReplacing, setReplacing] = useState(false)
  /** How many the last press has replaced, until something else is searched. */
  const [replaced, setReplaced] = useState(0)
  const replaceAll = (chosen: readonly FindMatch[]) => {
    if (!chosen.length || !onReplace) return
    setReplacing(true)
    setReplaced(chosen.length)
    onReplace(replaceMatches(records, chosen, replacement), chosen, replacement)
  }
  // The places of the new texts come with the next records.
  useEffect(() => {
    if (!isReplacing) return
    setReplacing(false)
    const match = matches[Math.min(index, matches.length - 1)]
    if (match) latest.current.onGo(match)
    // The buttons are off now, and would take the focus with them.
    else field.current?.focus()
  }, [isReplacing, matches, index])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || tabToReplacement(event)) return
    // The keys that open the panel also lead through it.
    const verb = event.ctrlKey || event.metaKey ? event.key.toLowerCase() : ''
    if (verb === 'f' || (verb === 'h' && event.shiftKey)) {
      if (verb === 'h') setShowsReplace(true)
      field.current?.select()
    } else if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && event.target === field.current) goTo(current + (event.shiftKey ? -1 : 1))
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const chosen = matches[current]
  const canReplace = onReplace !== undefined
  return (
    <search className={styles.panel} aria-label={scope} data-testid="find-panel" onKeyDown={onKeyDown}>
      <div>
        <input
          ref={field}
          className="zv-field"
          aria-label={scope}
          placeholder={regex ? `${scope} (regex)` : scope}
          value={typed}
          aria-invalid={isBroken || undefined}
          spellCheck={false}
          onChange={(event) => {
            setReplaced(0)
            setTyped(event.target.value)
          }}
        />
        <output aria-live="polite">
          {isBroken ? 'regex!' : replaced && !matches.length ? `${replaced} replaced` : `${current + 1}/${matches.length}`}
        </output>
        <IconButton icon="keyboard_arrow_up" label="Previous (Shift+Enter)" small onClick={() => goTo(current - 1)} />
        <IconButton icon="keyboard_arrow_down" label="Next (Enter)" small onClick={() => goTo(current + 1)} />
        <IconButton icon="close" label="Close (Esc)" small onClick={onClose} />
      </div>
      {refusal && <p role="status">{refusal}</p>}
      <div className={styles.options}>
        {canReplace && (
          <button
            type="button"
            aria-expanded={showsReplace}
            onClick={() => {
              isAskedFor.current = true
              setShowsReplace(!showsReplace)
            }}
          >
            Replace
          </button>
        )}
        <Check label="Case" checked={caseSensitive} onChange={setCaseSensitive} />
        <span data-tip={regex ? 'Not used in regex mode' : 'Match whole words only'}>
          <Check label="Whole word" checked={wholeWord && !regex} disabled={regex} onChange={setWholeWord} />
        </span>
        <span data-tip="Regular expression">
          <Check label="Regex" checked={regex} onChange={setRegex} />
        </span>
      </div>
      {canReplace && showsReplace && (
        <div className={styles.replacement}>
          <input
            className="zv-field"
            aria-label="Replace with"
            // biome-ignore lint/a11y/noAutofocus: its button was pressed to write there
            autoFocus={isAskedFor.current}
            placeholder="Replace with"
            value={replacement}
            spellCheck={false}
            onChange={(event) => setReplacement(event.target.value)}
          />
          <Button small disabled={!chosen} onClick={() => chosen && replaceAll([chosen])}>
            Replace
          </Button>
          <Button small disabled={!matches.length} onClick={() => replaceAll(matches)}>
            All
          </Button>
        </div>
      )}
    </search>
  )
}
