// All keys of the studio: looked up, changed, taken away and put back.
import { type KeyboardEvent, useEffect, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { Kbd } from '../../lib/kit/Kbd.tsx'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import type { DrawDialog } from '../core/registry.ts'
import { formatKeyCombo, type KeyCombo, keyComboOf } from './keyCombo.ts'
import { assignKey, checkKeyAssignment, describeBinding, onKeyMapChange, readKeyOverrides, resetKey, saveKeyOverrides } from './keyMap.ts'
import styles from './keys.module.css'
import { filterShortcutRows, listShortcutRows, type ShortcutRow } from './shortcutRows.ts'

/**
 * The values equal the `group` of a row, by which the list is filtered.
 */
const TABS = [
  { value: 'tools', label: 'Tools' },
  { value: 'menu', label: 'Menu commands' },
] as const
type Tab = (typeof TABS)[number]['value']
/**
 * There is one message at a time, shown under the row whose `identity` it holds.
 */
interface Message {
  row: string
  text: string
  isError: boolean
}
/**
 * The kind stands in front so that a tool and a command with the same id stay apart. This text is
 * the React key and also what `recording` and `message` point to.
 */
const identity = ({ id, kind }: ShortcutRow): string => `${kind}:${id}`
/**
 * A reserved row would count as a command here, but it is not remappable and so gets no buttons
 * that lead to this.
 */
const kindOf = ({ kind }: ShortcutRow): 'tool' | 'command' => (kind === 'tool' ? 'tool' : 'command')
/**
 * An entry of null is a change too, so the test is for the entry and not for its value.
 */
const isChanged = (row: ShortcutRow): boolean => {
  const { commands, tools } = readKeyOverrides()
  return Object.hasOwn(row.kind === 'tool' ? tools : commands, row.id)
}

export function KeyCaps({ keys, muted }: { keys: readonly KeyCombo[]; muted?: boolean }) {
  return (
    <span className={join(styles.caps, muted && styles.muted)}>
      {keys.length ? keys.map((combo) => <Kbd key={combo}>{formatKeyCombo(combo)}</Kbd>) : 'none'}
    </span>
  )
}

/**
 * A row's edit button puts its identity in `recording`, which swaps its keys for a field. `record`
 * checks the pressed combo and hands it to the key map, whose listener then brings fresh rows.
 */
const Body: DrawDialog['Body'] = () => {
  // The function is handed over uncalled, so React runs it for the first render only.
  const [rows, setRows] = useState(listShortcutRows)
  const [tab, setTab] = useState<Tab>('tools')
  const [query, setQuery] = useState('')
  const [recording, setRecording] = useState<string | null>(null)
  const [message, setMessage] = useState<Message | null>(null)
  // `onKeyMapChange` returns the function that unsubscribes, which React then runs as the cleanup
  // when the dialog closes.
  useEffect(() => onKeyMapChange(() => setRows(listShortcutRows())), [])

  // Read at each render and not held as state: the new rows from the listener cause the render
  // that picks up the new overrides.
  const { commands, tools } = readKeyOverrides()
  const hasChanges = Object.keys(commands).length + Object.keys(tools).length > 0
  const isSearching = query.trim() !== ''
  // A search runs over both tabs, which is why the headings then name the tab as well.
  const shown = isSearching ? filterShortcutRows(rows, query) : rows.filter(({ group }) => group === tab)
  const headingOf = ({ group, section }: ShortcutRow) =>
    isSearching ? `${group === 'tools' ? 'Tools' : 'Menu commands'} · ${section}` : section

  // Returns the key handler for one row. Recording ends with a plain Escape, an accepted combo or
  // the loss of focus.
  const record = (row: ShortcutRow) => (event: KeyboardEvent) => {
    // Comes before all returns, so that Tab does not move the focus and Escape does not reach
    // React handlers further out.
    event.preventDefault()
    event.stopPropagation()
    // A modifier sends its own keydown before the key it goes with, so "Shift" alone means that
    // the combo is not complete.
    if (['Meta', 'Control', 'Alt', 'Shift'].includes(event.key)) return
    const isPlain = !event.metaKey && !event.ctrlKey && !event.altKey && !event.shiftKey
    // Only a bare Escape cancels. With a modifier it goes on as a combo to be checked.
    if (event.key === 'Escape' && isPlain) return setRecording(null)
    const combo = keyComboOf(event.nativeEvent)
    const { error, note } = checkKeyAssignment(kindOf(row), row.id, combo, describeBinding)
    // Recording stays on after an error, so the next press is another try.
    if (error !== undefined) return setMessage({ row: identity(row), text: error, isError: true })
    // This calls the listeners before it returns, so the new rows are already set when recording
    // ends below.
    assignKey(kindOf(row), row.id, combo)
    setRecording(null)
    // Without a note this clears the error that an earlier try may have left.
    setMessage(note === undefined ? null : { row: identity(row), text: note, isError: false })
  }
  // Wraps an action as a click handler that also clears the message, which may speak of a key that
  // has just changed.
  const change = (run: () => void) => () => {
    run()
    setMessage(null)
  }

  const resetAll = async () => {
    // Counts entries, so a key that was taken away counts as chosen: one changed tool and one
    // command set to null make 2.
    const count = Object.keys(commands).length + Object.keys(tools).length
    const body = `${counted(count, 'key')} that you have chosen ${count === 1 ? 'goes' : 'go'} back to the default.`
    // Nothing is changed unless the user confirms. `change` only makes a handler, hence the second
    // call, and going through it clears the message too.
    if (await askToConfirm({ title: 'Reset all shortcuts?', body, confirmLabel: 'Reset all', danger: true }))
      change(() => saveKeyOverrides({ commands: {}, tools: {} }))()
  }

  return (
    <div className={styles.dialog}>
      <p className={styles.set}>
        Set: {hasChanges ? 'Illustrator defaults, changed' : 'Illustrator defaults'}
        {hasChanges && (
          <button type="button" className={styles.link} onClick={() => void resetAll()}>
            Reset all to Illustrator defaults
          </button>
        )}
      </p>
      <div className={styles.head}>
        <Tabs<Tab | ''>
          label="Kinds of shortcuts"
          value={isSearching ? '' : tab}
          options={TABS}
          onChange={(next) => {
            // Picking a tab ends the search, since a search overrides the tab. The empty value
            // stands for no tab while searching and must not be stored.
            setQuery('')
            if (next) setTab(next)
          }}
        />
        <input
          type="search"
          className="zv-field"
          placeholder="Search by name or key"
          aria-label="Search shortcuts"
          // biome-ignore lint/a11y/noAutofocus: what one comes here for
          autoFocus
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </div>
      <div className={styles.list}>
        {!shown.length && <p>No shortcut matches “{query.trim()}”.</p>}
        {shown.map((row, at) => {
          // A heading appears where it differs from that of the row before, so rows of one section
          // must stand together or their heading repeats.
          const before = shown[at - 1]
          const id = identity(row)
          // Pale rows are reserved ones and those with a reason, such as commands still pending.
          const isPale = row.kind === 'reserved' || row.reason !== undefined
          const defaults = row.defaultKeys.map((combo) => formatKeyCombo(combo)).join(', ') || 'none'
          return (
            <div key={id}>
              {(!before || headingOf(before) !== headingOf(row)) && <h3>{headingOf(row)}</h3>}
              <div className={styles.row} data-row={id}>
                <span className={join(styles.label, isPale && styles.pale)}>
                  {row.label}
                  {row.reason && <small>{row.reason}</small>}
                </span>
                {recording === id ? (
                  <input
                    readOnly
                    className="zv-field"
                    placeholder="Press keys…"
                    aria-label={`New key for ${row.label}`}
                    // biome-ignore lint/a11y/noAutofocus: the next key is meant for it
                    autoFocus
                    value=""
                    onKeyDown={record(row)}
                    onBlur={() => setRecording(null)}
                  />
                ) : (
                  <>
                    <KeyCaps keys={row.keys} muted={isPale} />
                    <span className={styles.buttons}>
                      {row.remappable && isChanged(row) && (
                        <IconButton
                          small
                          icon="undo"
                          label={`Reset ${row.label}`}
                          title={`Back to Illustrator's key (${defaults})`}
                          onClick={change(() => resetKey(kindOf(row), row.id))}
                        />
                      )}
                      {row.remappable && row.keys.length > 0 && (
                        <IconButton
                          small
                          icon="backspace"
                          label={`Remove the key from ${row.label}`}
                          onClick={change(() => assignKey(kindOf(row), row.id, null))}
                        />
                      )}
                      {row.remappable && (
                        <IconButton small icon="edit" label={`Change the key for ${row.label}`} onClick={change(() => setRecording(id))} />
                      )}
                    </span>
                  </>
                )}
              </div>
              {message?.row === id && (
                <p role={message.isError ? 'alert' : 'status'} className={join(styles.message, message.isError && styles.error)}>
                  {message.text}
                </p>
              )}
            </div>
          )
        })}
      </div>
      <p className={styles.foot}>
        Keys follow Illustrator’s defaults. Changes are kept for this profile only. Keys never fire while you type in a field or edit text
        on the canvas.
      </p>
    </div>
  )
}
/**
 * The id is the one that the command `edit.keyboardShortcuts` sets as the editor's dialog.
 */
export default { id: 'keyboard-shortcuts', title: 'Keyboard shortcuts', width: 620, Body } satisfies DrawDialog
