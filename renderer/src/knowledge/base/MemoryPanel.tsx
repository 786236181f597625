// What the assistant remembers of the user, to be read, added to and forgotten.
import { type KeyboardEvent, useCallback, useEffect, useState } from 'react'
import { cutText } from '../../../../shared/cutText.ts'
import { MEMORY_KINDS, type MemoryItem, type MemoryKind } from '../../../../shared/records/memory.ts'
import { api } from '../../lib/api/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { sendLine } from '../../lib/kit/sendLine.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { noLocalModelExplanation } from './localModel.ts'
import styles from './MemoryPanel.module.css'

const SHORT = 40
const OPEN_KEY = 'zv.knowledge.memoryOpen'
const KINDS: Readonly<Record<MemoryKind, { label: string; group: string; icon: string }>> = {
  commitment: { label: 'Commitment', group: 'Commitments', icon: 'handshake' },
  preference: { label: 'Preference', group: 'Preferences', icon: 'favorite' },
  fact: { label: 'Fact', group: 'Facts', icon: 'lightbulb' },
}
const OPTIONS = (['fact', 'preference', 'commitment'] as const).map((value) => ({ value, label: KINDS[value].label }))
const count = (n: number, word: string) => `${n} ${word}${n === 1 ? '' : 's'}`

async function learn(): Promise<string> {
  try {
    const { scanned, added, reason } = await api.memory.extractDocuments()
    if (reason) return noLocalModelExplanation(await api.localAi.getStatus().catch(() => null))
    return `Learned ${count(added, 'item')} from ${count(scanned, 'document')}.`
  } catch (fault) {
    return `Could not learn from documents: ${(fault instanceof Error && fault.message) || 'unknown error'}`
  }
}

/** null: they could not be read. */
function useMemories() {
  const [items, setItems] = useState<readonly MemoryItem[] | null>([])
  const load = useCallback(async () => setItems(await api.memory.list().catch(() => null)), [])
  useEffect(() => void load(), [load])
  return [items, load] as const
}

function Remembered({ items, onForget }: { items: readonly MemoryItem[] | null; onForget: (item: MemoryItem) => void }) {
  if (!items) return <p className={styles.quiet}>What is remembered could not be read. It is still there: open this page again later.</p>
  if (!items.length) return <p className={styles.quiet}>Nothing remembered yet. Add something above, or learn from your documents.</p>
  return MEMORY_KINDS.map((kind) => {
    const own = items.filter((item) => item.kind === kind)
    return (
      own.length > 0 && (
        <section key={kind} className={styles.remembered}>
          <h3>
            <SymbolIcon name={KINDS[kind].icon} size={14} />
            {KINDS[kind].group}
          </h3>
          <ul>
            {own.map((item) => (
              <li key={item.id}>
                <span className={styles.said}>
                  {item.text}
                  {item.due && ` (due ${item.due})`}
                  {item.source === 'extracted' && <small className={styles.learned}> · learned</small>}
                </span>
                <IconButton small icon="close" label="Forget this" className={styles.forget} onClick={() => onForget(item)} />
              </li>
            ))}
          </ul>
        </section>
      )
    )
  })
}

function AutoLearn() {
  const [isOn, setOn] = useState<boolean | null>(null)
  useEffect(() => {
    api.privacy.getPrefs().then(
      ({ learnFromDocuments }) => setOn(learnFromDocuments),
      () => {},
    )
  }, [])
  if (isOn === null) return null
  return (
    <p className={styles.quiet}>
      {isOn
        ? 'OmbrixDesk also learns from your documents on this computer while it is open. Turn this off in '
        : 'Learning from your documents by itself is off. Turn it on in '}
      <button type="button" className={styles.link} onClick={() => openSettings('ai')}>
        Settings › AI › Local
      </button>
      .
    </p>
  )
}

export function MemoryPanel() {
  const [items, load] = useMemories()
  const [open, setOpen] = useState(() => readStored(OPEN_KEY) === true)
  const [kind, setKind] = useState<MemoryKind>('fact')
  const [text, setText] = useKeptWords('to remember', '')
  const [learning, setLearning] = useState(false)
  const [message, setMessage] = useState('')

  /** Whether it was kept. */
  const change = async (write: Promise<unknown>): Promise<boolean> => {
    try {
      await write
    } catch {
      showNotice({ text: 'What the assistant remembers could not be changed.', icon: 'error' }, 8000)
      return false
    }
    await load()
    return true
  }
  const remember = async () => {
    const said = text.trim()
    if (!said) return
    await sendLine(text, setText, () => change(api.memory.remember({ kind, text: said })))
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) void remember()
  }
  const forget = async ({ id, kind, text, due, subject }: MemoryItem) => {
    let own = id
    if (!(await change(api.memory.forget(own)))) return
    recordUndoWithToast({
      label: 'Forget what was remembered',
      toast: `Forgot “${cutText(text, SHORT)}”`,
      async undo() {
        own = (await api.memory.remember({ kind, text, due, subject }))?.id ?? own
        await load()
      },
      async redo() {
        await api.memory.forget(own)
        await load()
      },
    })
  }
  const learnNow = async () => {
    setLearning(true)
    setMessage('')
    setMessage(await learn())
    setLearning(false)
    await load()
  }
  return (
    <details
      className={styles.memory}
      open={open}
      onToggle={({ currentTarget }) => {
        setOpen(currentTarget.open)
        writeStored(OPEN_KEY, currentTarget.open)
      }}
    >
      <summary>
        <SymbolIcon name="chevron_right" size={16} />
        <h2>What the assistant knows about you</h2>
        {!!items?.length && <span className={styles.count}>{items.length}</span>}
      </summary>
      <div className={styles.memoryBody}>
        <div className={styles.remember}>
          <SelectField aria-label="Kind" value={kind} options={OPTIONS} onChange={(value) => setKind(value as MemoryKind)} />
          <input
            type="text"
            className="zv-field"
            aria-label="Remember this"
            placeholder="Remember this…"
            value={text}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={onKeyDown}
          />
          <Button disabled={!text.trim()} onClick={() => void remember()}>
            Remember
          </Button>
        </div>
        <Remembered items={items} onForget={(item) => void forget(item)} />
        <Button small tone="soft" icon="school" disabled={learning} onClick={() => void learnNow()}>
          {learning ? 'Learning…' : 'Learn from my documents'}
        </Button>
        {message && (
          <p className={styles.quiet} role="status">
            {message}
          </p>
        )}
        <AutoLearn />
      </div>
    </details>
  )
}
