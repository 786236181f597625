// The entries that people write down for themselves and for the assistant, and what the assistant has learned by itself.
import { useEffect, useState } from 'react'
import type { KnowledgeEntry } from '../../../../shared/records/knowledge.ts'
import { WorkspaceAskCard } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { isWritingOn } from '../../lib/writingOn.ts'
import { mirrorWorkspace, useKnowledgeStore } from '../knowledgeStore.ts'
import { AddFiles } from './AddFiles.tsx'
import { EntryEditor } from './EntryEditor.tsx'
import { EntryList } from './EntryList.tsx'
import styles from './KnowledgeBase.module.css'
import { MemoryPanel } from './MemoryPanel.tsx'

const PAUSE_MS = 200
const MIRRORED_MS = 60_000
const EXAMPLES = [
  'What deadlines and dates are coming up across my work?',
  'What have I written down about money lately?',
  'Given everything on my plate, what should I focus on this week?',
]

/** null while nothing is searched for. Changed entries show as they are now. */
function useFound(typed: string, entries: readonly KnowledgeEntry[]): readonly KnowledgeEntry[] | 'failed' | null {
  const [ids, setIds] = useState<readonly string[] | 'failed' | null>(null)
  useEffect(() => {
    if (!typed) return setIds(null)
    let isStale = false
    const timer = setTimeout(async () => {
      const found = await api.knowledge.search(typed).catch(() => null)
      if (!isStale) setIds(found ? found.map(({ id }) => id) : 'failed')
    }, PAUSE_MS)
    return () => {
      isStale = true
      clearTimeout(timer)
    }
  }, [typed])
  if (!typed || !ids) return null
  if (ids === 'failed') return ids
  const byId = new Map(entries.map((entry) => [entry.id, entry]))
  return ids.flatMap((id) => byId.get(id) ?? [])
}

export default function KnowledgeBaseView() {
  const { entries, loaded, failed, load } = useKnowledgeStore()
  const view = useViewStore((state) => state.view)
  const wanted = view.kind === 'knowledge' ? view.entryId : undefined
  const organisation = useOrgStore((state) => state.activeOrgId)
  const [selected, setSelected] = useState<string | null>(wanted ?? null)
  const [fresh, setFresh] = useState<string | null>(null)
  const [asks, setAsks] = useState(false)
  const [text, setText] = useState('')
  const found = useFound(text.trim(), entries)
  useEffect(() => {
    void useKnowledgeStore.getState().load()
    void mirrorWorkspace(MIRRORED_MS)
    api.knowledge.reindex().catch(() => {})
  }, [])
  // Whoever comes here again without an entry wants to ask.
  useEffect(() => {
    if (view.kind === 'knowledge') setSelected(view.entryId ?? null)
  }, [view])

  const add = () =>
    typeIntoNext(async () => {
      const entry = await useKnowledgeStore.getState().create({ title: 'New entry', body: '', tags: [] })
      // Whoever went on writing in the open one stays there: the new one is in the list.
      if (!entry || isWritingOn()) return null
      setText('')
      setFresh(entry.id)
      setSelected(entry.id)
      return entry
    })
  /** What was made here has its name by now, and another visit is not for that. */
  const choose = (id: string | null) => {
    setFresh(null)
    setSelected(id)
  }
  const ask = () => {
    setAsks(true)
    setSelected(null)
  }
  const shown = found === 'failed' ? [] : (found ?? entries)
  const nothing = entries.length ? 'Nothing matches that search.' : 'No knowledge yet. Add what your team and your AI should remember.'
  const entry = entries.find(({ id }) => id === selected)
  return (
    <div className={styles.screen} data-testid="knowledge-screen">
      <aside className={styles.side}>
        <header className={styles.brand}>
          <EntityIcon kind="app" id="zuderuvoze" size={24} />
          <h1>OmbrixBrain</h1>
          <p>Your company's shared memory. People and AI read from it.</p>
        </header>
        <div className={styles.find}>
          <input
            type="search"
            className="zv-field"
            aria-label="Search knowledge"
            placeholder="Search knowledge"
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
          <Button icon="add" data-tip="New knowledge entry" onClick={() => void add()}>
            New
          </Button>
        </div>
        {entry && (
          <Button icon="auto_awesome" className={styles.back} onClick={ask}>
            Ask OmbrixBrain
          </Button>
        )}
        <AddFiles />
        <MemoryPanel />
        {failed && (
          <p className={styles.none} role="alert">
            Your entries could not be read.{' '}
            <Button small tone="plain" onClick={() => void load()}>
              Try again
            </Button>
          </p>
        )}
        {loaded && !failed && !shown.length ? (
          <p className={styles.none}>{found === 'failed' ? 'The search did not work. Change a word to try it again.' : nothing}</p>
        ) : (
          <EntryList entries={shown} current={selected} onChoose={choose} />
        )}
      </aside>
      {entry ? (
        <EntryEditor key={entry.id} entry={entry} isNew={entry.id === fresh} onDeleted={() => setSelected(null)} />
      ) : (
        <div className={styles.placeholder}>
          <div className={styles.ask}>
            <WorkspaceAskCard key={organisation} keptAs={`brain ${organisation}`} examples={EXAMPLES} takesFocus={asks} />
            <p>Or select an entry to read or edit it. Everything here grounds the AI's answers in your own documented truth.</p>
          </div>
        </div>
      )}
    </div>
  )
}
