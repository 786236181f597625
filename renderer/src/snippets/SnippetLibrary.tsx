// The library of saved pieces: found again, inserted as a copy or live, copied into one's own, deleted.
import { useEffect, useRef, useState } from 'react'
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import { SNIPPET_KINDS, type Snippet, type SnippetKind } from '../../../shared/records/snippet.ts'
import {
  type InsertMode,
  ORG_REACH_NOTE,
  SNIPPET_KIND_ICONS,
  SNIPPET_KIND_LABELS,
  targetInsertModes,
} from '../../../shared/snippets/kinds.ts'
import { matchesQuery, summarizeSnippetBody } from '../../../shared/snippets/summary.ts'
import { typeOnBehind } from '../lib/earlyKeys.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { SelectField } from '../lib/kit/Field.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Tabs } from '../lib/kit/Tabs.tsx'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { type LibraryRequest, openSnippetSession, useSnippetDialogs } from './dialogs.ts'
import styles from './SnippetLibrary.module.css'
import { useSnippetStore } from './snippetStore.ts'

type Tab = 'personal' | 'org'

export default function SnippetLibrary() {
  const request = useSnippetDialogs(({ library }) => library)
  if (!request) return null
  const close = () => {
    useSnippetDialogs.setState({ library: null })
    request.onClosed?.()
  }
  return <SnippetLibraryPanel {...request} onClose={close} />
}

function emptyTexts(tab: Tab, isPersonal: boolean, search: string): readonly string[] {
  if (tab === 'org' && isPersonal)
    return [
      'You are in your personal workspace, so there is no shared library here.',
      'Join or switch to an organisation to see and use its snippets.',
    ]
  if (search.trim()) return ['Nothing matches that search.']
  return [
    tab === 'org'
      ? 'This organisation has no shared snippets yet.'
      : 'No saved snippets yet. Select something and choose “Save as snippet”.',
  ]
}

export function SnippetLibraryPanel({ kinds, targetId, onPick, onClose }: Omit<LibraryRequest, 'onClosed'> & { onClose: () => void }) {
  const { snippets, loading, error, refresh, insert, fork, remove, targetsFor } = useSnippetStore()
  const isPersonal = useOrgStore(({ activeOrgId }) => activeOrgId === PERSONAL_ORG_ID)
  const [tab, setTab] = useState<Tab>('personal')
  const [search, setSearch] = useState('')
  const [kind, setKind] = useState<SnippetKind | 'all'>('all')
  const [busy, setBusy] = useState<string | null>(null)
  const [message, setMessage] = useState<string | null>(null)
  const [gone, setGone] = useState<string | null>(null)
  // Undo has brought it back.
  if (gone && snippets.some(({ id }) => id === gone)) {
    setGone(null)
    setMessage(null)
  }
  const limit = kinds?.join() ?? ''
  const asked = useRef(kinds)
  asked.current = kinds
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same kinds may come as a new list
  useEffect(() => {
    void refresh(asked.current?.length ? { kinds: [...asked.current] } : undefined)
  }, [refresh, limit])

  const offered = kinds ?? SNIPPET_KINDS.filter((one) => snippets.some((snippet) => snippet.kind === one))
  const chosen = kind === 'all' ? kinds : [kind]
  const shown = snippets.filter((snippet) => matchesQuery(snippet, { scope: tab, search, ...(chosen && { kinds: [...chosen] }) }))
  const placesFor = (snippet: Snippet) => targetsFor(snippet).filter(({ id }) => !targetId || id === targetId)
  const can = (snippet: Snippet, mode: InsertMode) =>
    onPick ? mode === 'duplicate' : placesFor(snippet).some((target) => targetInsertModes(target, snippet.kind).includes(mode))

  const put = async (snippet: Snippet, mode: InsertMode) => {
    if (onPick) {
      onClose()
      await onPick(snippet)
      return
    }
    const [place] = placesFor(snippet)
    if (!place) {
      setMessage(`Nothing open can take a ${SNIPPET_KIND_LABELS[snippet.kind].toLowerCase()} right now.`)
      return
    }
    setBusy(snippet.id)
    await typeOnBehind(async () => {
      const isIn = await insert(snippet, mode, place.id)
      setBusy(null)
      if (isIn) onClose()
      else setMessage(useSnippetStore.getState().error ? null : 'The snippet was not inserted.')
    })
  }
  const copyToMine = async ({ id, name }: Snippet) => {
    if (!(await fork(id))) return
    setMessage(`Copied “${name}” into your own snippets.`)
    setTab('personal')
  }
  const removeOne = async ({ id, name }: Snippet) => {
    if (!(await remove(id))) return
    setMessage(`Deleted “${name}”. Any live instances of it will now show as missing.`)
    setGone(id)
  }
  const openOriginal = ({ id }: Snippet) => {
    onClose()
    openSnippetSession(id)
  }

  return (
    <Dialog
      title="Saved snippets"
      width={560}
      z={260}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="snippet-library"
    >
      <Tabs<Tab>
        label="Whose snippets"
        value={tab}
        onChange={setTab}
        options={[
          { value: 'personal', label: 'Mine' },
          { value: 'org', label: 'Organisation' },
        ]}
      />
      <div className={styles.find}>
        <input
          autoFocus
          type="search"
          className="zv-field"
          aria-label="Search snippets"
          placeholder="Search name, tags or contents…"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
        <SelectField<SnippetKind | 'all'>
          aria-label="Filter by kind"
          value={kind}
          onChange={setKind}
          options={[{ value: 'all', label: 'All kinds' }, ...offered.map((one) => ({ value: one, label: SNIPPET_KIND_LABELS[one] }))]}
        />
      </div>
      {tab === 'org' && !isPersonal && <p className={styles.note}>{ORG_REACH_NOTE}</p>}
      {error && (
        <p className={styles.bad} role="alert">
          {error}
        </p>
      )}
      {message && (
        <p className={styles.note} role="status">
          {message}
        </p>
      )}
      <ul className={styles.list} aria-label="Snippets">
        {loading && !snippets.length ? (
          <li className={styles.said}>Loading…</li>
        ) : (
          !shown.length && (
            <li className={styles.said}>
              {emptyTexts(tab, isPersonal, search).map((line) => (
                <p key={line}>{line}</p>
              ))}
            </li>
          )
        )}
        {shown.map((snippet) => (
          <SnippetRow
            key={snippet.id}
            snippet={snippet}
            busy={busy === snippet.id}
            canCopy={can(snippet, 'duplicate')}
            canShowLive={can(snippet, 'live')}
            onInsert={(mode) => void put(snippet, mode)}
            onFork={() => void copyToMine(snippet)}
            onDelete={() => void removeOne(snippet)}
            onOpen={() => openOriginal(snippet)}
          />
        ))}
      </ul>
    </Dialog>
  )
}

interface SnippetRowProps {
  snippet: Snippet
  busy: boolean
  canCopy: boolean
  canShowLive: boolean
  onInsert: (mode: InsertMode) => void
  onFork: () => void
  onDelete: () => void
  onOpen: () => void
}

function SnippetRow({ snippet, busy, canCopy, canShowLive, onInsert, onFork, onDelete, onOpen }: SnippetRowProps) {
  const { kind, name, description, body, tags, scope, usageCount } = snippet
  return (
    <li className={styles.row} data-snippet={snippet.id}>
      <SymbolIcon name={SNIPPET_KIND_ICONS[kind]} size={20} />
      <div className={styles.words}>
        <div className={styles.name}>
          <strong>{name}</strong>
          <Chip>{SNIPPET_KIND_LABELS[kind]}</Chip>
          {usageCount > 0 && <small data-tip="Times inserted">used {usageCount}×</small>}
        </div>
        <p data-tip={description || undefined}>{summarizeSnippetBody(body)}</p>
        {tags.length > 0 && (
          <div className={styles.tags}>
            {tags.map((tag, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a tag may stand there twice
              <Chip key={at}>{tag}</Chip>
            ))}
          </div>
        )}
      </div>
      <div className={styles.actions}>
        {canCopy && (
          <Button
            small
            disabled={busy}
            data-tip="Insert an editable copy. Later changes to the saved snippet will not affect it."
            onClick={() => onInsert('duplicate')}
          >
            Duplicate
          </Button>
        )}
        {canShowLive && (
          <Button
            small
            disabled={busy}
            data-tip="Insert a live instance. It updates everywhere when the saved snippet changes."
            onClick={() => onInsert('live')}
          >
            Live
          </Button>
        )}
        {kind !== 'widget' && <IconButton small icon="edit" label={`Edit ${name}`} onClick={onOpen} />}
        {scope === 'org' && (
          <IconButton
            small
            icon="content_copy"
            label="Copy into my snippets"
            data-tip="Copy into my snippets so I can change it"
            onClick={onFork}
          />
        )}
        <IconButton small icon="delete" label={`Delete ${name}`} data-tip="Delete this snippet" onClick={onDelete} />
      </div>
    </li>
  )
}
