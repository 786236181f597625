// One line that asks the assistant, searches the web, goes to anything by name, or captures a task.
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { shortcutLabel } from '../../../../shared/commands.ts'
import { suggestAddressBarIntents } from '../../../../shared/webAddress/addressIntents.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spacedKeys } from '../../lib/kit/keyNames.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useComposerPaste } from '../../lib/services/composerPaste.ts'
import { SearchEngineMenu } from '../../lib/services/SearchEngineMenu.tsx'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { isFocusCaptureQuery, parseFocusCapture } from '../../workItems/index.ts'
import { AskNote } from './AskNote.tsx'
import { PickerList } from './PickerList.tsx'
import { CAPTURE_KEY, type PickerRow } from './pickerRows.ts'
import styles from './StartBox.module.css'
import { askFromHome, goToTargets, openPickerRow, runStartTarget, searchWeb } from './targets.ts'
import { usePicker } from './usePicker.ts'

type Mode = 'ask' | 'search'
const MODE_KEY = 'zv.omni.mode.home'
const EXAMPLES = ['Plan a wedding', 'Launch a product', 'Track job applications', 'Run a book club']

const capture = (captureText: string) =>
  dispatchEvent(new CustomEvent('zv:command-new-work-item', captureText ? { detail: { captureText } } : undefined))

export function StartBox() {
  const [text, setText] = useKeptWords('home question', '')
  const [mode, setMode] = useState<Mode>(() => (readStored(MODE_KEY) === 'search' ? 'search' : 'ask'))
  const [armed, setArmed] = useState(false)
  /** What nobody could answer. The note under the box says what can be done with it. */
  const [unanswered, setUnanswered] = useState<string | null>(null)
  const input = useRef<HTMLInputElement>(null)
  const paste = useComposerPaste()
  const picker = usePicker(text)
  const { rows, query } = picker

  const clear = () => {
    setText('')
    setArmed(false)
    setUnanswered(null)
    paste.reset()
  }
  const ask = (question: string) => {
    if (askFromHome(question)) clear()
    else setUnanswered(question)
  }
  const run = (wanted: string, how: Mode, direct = false) => {
    const full = paste.restore(wanted.trim())
    if (!full) return
    if (how === 'search') {
      searchWeb(full)
      return clear()
    }
    const [first] = direct ? [] : suggestAddressBarIntents(full, goToTargets(useNodeStore.getState().nodes), { chatFirst: true })
    if (!first || first.kind === 'ask') return ask(full)
    runStartTarget(first)
    clear()
  }
  const arm = () => {
    const at = text.lastIndexOf('@')
    if (at >= 0) setText(text.slice(0, at).trimEnd())
    setArmed(true)
  }
  const choose = (row: PickerRow) => {
    if (row.key === CAPTURE_KEY) return arm()
    openPickerRow(row)
    clear()
  }
  const changeMode = (next: Mode) => {
    setMode(next)
    writeStored(MODE_KEY, next)
    run(text, next, true)
  }
  const onEnter = () => {
    const row = rows[Math.min(picker.highlight, rows.length - 1)]
    if (row) return choose(row)
    const found = parseFocusCapture(text)
    if (armed || found.mode !== 'none') {
      capture(armed ? text.trim() : found.captureText)
      return clear()
    }
    run(text, mode)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Until a word is composed, its keys belong to the input method.
    if (event.nativeEvent.isComposing) return
    const { key, shiftKey } = event
    const onCapture = rows[picker.highlight]?.key === CAPTURE_KEY || (query !== null && isFocusCaptureQuery(query))
    if (key === 'Enter') onEnter()
    else if (rows.length && (key === 'ArrowDown' || key === 'ArrowUp')) picker.move(key === 'ArrowDown' ? 1 : -1)
    else if (rows.length && key === 'Tab' && !shiftKey && onCapture) arm()
    else if (rows.length && key === 'Escape') picker.dismiss()
    else if (armed && (key === 'Escape' || (key === 'Backspace' && !text))) setArmed(false)
    else return
    event.preventDefault()
  }
  useEffect(() => {
    if (!text.trim()) setUnanswered(null)
  }, [text])

  const isSearch = mode === 'search'
  const placeholder = armed
    ? 'What do you need to do? Enter adds it to Focus…'
    : isSearch
      ? 'Search the web — results open right here in Ombrix'
      : 'Ask Ombrix, search the web, or open anything — @ jumps to a desk, room or work widget'
  const keys = useMemo(() => spacedKeys(shortcutLabel(['mod', 'k'], api.platform)), [])
  return (
    <div className={styles.start} data-testid="home-start" data-lasting>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press beside the text means the text */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the field itself is reached by the keyboard */}
      <div className={styles.box} onClick={(event) => event.target === event.currentTarget && input.current?.focus()}>
        <SymbolIcon name={isSearch ? 'travel_explore' : 'auto_awesome'} size={18} />
        {armed && (
          <span data-tip="Armed — Enter adds what you type to Focus. Backspace on empty removes it.">
            <Chip tone="accent">@focus</Chip>
          </span>
        )}
        <input
          ref={input}
          type="text"
          role="combobox"
          aria-label={isSearch ? 'Search the web' : 'Ask Ombrix'}
          aria-expanded={rows.length > 0}
          aria-controls="home-start-picker"
          autoComplete="off"
          spellCheck={false}
          value={text}
          placeholder={placeholder}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={onKeyDown}
          onPaste={paste.onPaste}
        />
        <button
          type="button"
          className={styles.keys}
          data-tip="Open the command palette"
          onClick={() => dispatchEvent(new Event('zv:open-command-palette'))}
        >
          {keys}
        </button>
        <Button iconEnd="arrow_forward" disabled={!text.trim()} onClick={() => run(text, mode)}>
          {isSearch ? 'Search' : 'Ask'}
        </Button>
        {rows.length > 0 && <PickerList {...picker} onChoose={choose} />}
      </div>
      {unanswered !== null && <AskNote question={unanswered} onDone={clear} onCapture={capture} />}
      <div className={styles.under}>
        <Segmented
          label="What Enter does"
          value={mode}
          onChange={changeMode}
          options={[
            { value: 'ask', label: 'Ask Ombrix', icon: 'forum' },
            { value: 'search', label: 'Search', icon: 'travel_explore' },
          ]}
        />
        {isSearch ? (
          <SearchEngineMenu />
        ) : (
          <div className={styles.examples}>
            {EXAMPLES.map((example) => (
              <Button
                key={example}
                tone="plain"
                onClick={() => {
                  setText(example)
                  input.current?.focus()
                }}
              >
                {example}
              </Button>
            ))}
          </div>
        )}
      </div>
    </div>
  )
}
