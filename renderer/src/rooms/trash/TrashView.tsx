// The rooms and desks that were deleted in the last days, and the way back for them.
import { useCallback, useEffect, useState } from 'react'
import type { TrashedNode } from '../../../../shared/records/node.ts'
import { deleteNodePermanently } from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { join } from '../../lib/kit/join.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { FindField, findWords } from '../../lib/page/FindField.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { watchChanges } from '../../lib/storeKit/changeNotice.ts'
import { onNodeChange } from '../../lib/stores/nodeChanges.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './TrashView.module.css'
import { deleteSelectedPermanently, describePurge, nameOf, restoreFromTrash } from './trash.ts'

type Listing = { state: 'loading' | 'failed' } | { state: 'ready'; entries: readonly TrashedNode[] }
const ALL = 'all'

export default function TrashView() {
  const [listing, setListing] = useState<Listing>({ state: 'loading' })
  /** The id of the row that is worked on, or "all" for the selection. */
  const [busy, setBusy] = useState<string | null>(null)
  const [isSelecting, setSelecting] = useState(false)
  const [selected, setSelected] = useState<readonly string[]>([])
  const [sought, setSought] = useState('')
  const elsewhere = useElsewhere()

  const load = useCallback(async () => {
    try {
      setListing({ state: 'ready', entries: await api.nodes.listTrash() })
    } catch (error) {
      console.error('[trash] the list could not be read', error)
      setListing({ state: 'failed' })
    }
  }, [])
  useEffect(() => {
    void load()
    // By Undo something comes back without a press in this list.
    return onNodeChange(({ type }) => void ((type === 'restored' || type === 'removed') && load()))
  }, [load])

  const endSelection = () => {
    setSelecting(false)
    setSelected([])
  }
  const work = async (what: string, run: () => Promise<unknown>) => {
    if (busy) return
    setBusy(what)
    try {
      await run()
    } catch (error) {
      console.error('[trash] the change failed', error)
      showNotice({ text: 'That could not be done. Everything is still in the Trash.', icon: 'error' })
    } finally {
      await load()
      setBusy(null)
    }
  }

  const all = listing.state === 'ready' ? listing.entries : []
  const isSought = findWords(sought)
  const entries = all.filter((entry) => isSought(nameOf(entry)))
  const isAll = selected.length === entries.length
  const search = (words: string) => {
    setSought(words)
    // No action must reach what nobody sees.
    setSelected([])
  }
  const toggle = (id: string) => setSelected(selected.includes(id) ? selected.filter((one) => one !== id) : [...selected, id])
  return (
    <div className={styles.page}>
      <PageHeader
        title="Trash"
        actions={
          all.length > 0 && (
            <>
              <FindField among={all.length} label="Search the Trash" value={sought} onChange={search} />
              {!isSelecting && (
                <Button icon="check_circle" onClick={() => setSelecting(true)}>
                  Select
                </Button>
              )}
            </>
          )
        }
      />
      {isSelecting && (
        <div className={styles.bar} role="toolbar" aria-label="Selected items">
          <b>{selected.length} selected</b>
          <Button tone="plain" small onClick={() => setSelected(isAll ? [] : entries.map(({ id }) => id))}>
            {isAll ? 'Select none' : 'Select all'}
          </Button>
          <hr />
          <Button
            small
            icon="restore_from_trash"
            disabled={!selected.length || !!busy}
            onClick={() =>
              work(ALL, async () => {
                await restoreFromTrash(selected.flatMap((id) => entries.find((entry) => entry.id === id) ?? []))
                endSelection()
              })
            }
          >
            {busy === ALL ? 'Working…' : 'Restore'}
          </Button>
          <Button
            tone="plain"
            small
            icon="delete_forever"
            className={styles.danger}
            disabled={!selected.length || !!busy}
            onClick={() => work(ALL, async () => (await deleteSelectedPermanently(selected)) && endSelection())}
          >
            Delete permanently
          </Button>
          <Button small onClick={endSelection}>
            Done
          </Button>
        </div>
      )}
      {listing.state === 'failed' && (
        <EmptyState
          className={styles.empty}
          icon="error"
          title="The Trash could not be read"
          action={<Button onClick={load}>Try again</Button>}
        >
          What is in it is still there.
        </EmptyState>
      )}
      {all.length > 0 && !entries.length && (
        <EmptyState className={styles.empty} icon="search_off" title="Nothing in the Trash has these words in its name" />
      )}
      {listing.state === 'ready' && !all.length && elsewhere && (
        <EmptyState className={styles.empty} icon="delete" title={elsewhere.length ? 'No desks and rooms in the Trash' : 'Trash is empty'}>
          {elsewhere.length ? 'What else you threw away is below.' : 'Nothing is waiting to be purged.'}
        </EmptyState>
      )}
      {entries.length > 0 && (
        <ul className={styles.list}>
          {entries.map((entry) => (
            <li key={entry.id} className={join(styles.row, selected.includes(entry.id) && styles.chosen)}>
              {isSelecting && (
                <Check
                  round
                  aria-label={nameOf(entry)}
                  className={styles.check}
                  checked={selected.includes(entry.id)}
                  onChange={() => toggle(entry.id)}
                />
              )}
              <SymbolIcon name={entry.kind === 'folder' ? 'folder' : 'desk'} size={20} className={styles.icon} />
              <span className={styles.words}>
                <b>{nameOf(entry)}</b>
                <small>{describePurge(entry.purgeAt, Date.now())}</small>
              </span>
              {!isSelecting && (
                <>
                  <Button small disabled={!!busy} onClick={() => work(entry.id, () => restoreFromTrash([entry]))}>
                    {busy === entry.id ? 'Working…' : 'Restore'}
                  </Button>
                  <Button
                    tone="plain"
                    small
                    className={styles.danger}
                    disabled={!!busy}
                    data-tip="Erase this and its memory immediately (typed confirmation)"
                    onClick={() => work(entry.id, () => deleteNodePermanently(entry))}
                  >
                    Delete permanently
                  </Button>
                </>
              )}
            </li>
          ))}
        </ul>
      )}
      {listing.state !== 'loading' && elsewhere && elsewhere.length > 0 && (
        <ul className={join(styles.list, styles.elsewhere)} aria-label="Also in the Trash">
          {elsewhere.map(({ label, icon, count, open }) => (
            <li key={label}>
              <Row icon={icon} label={label} end={count ?? 'Could not be read'} onClick={open} />
            </li>
          ))}
        </ul>
      )}
      {/* What is above comes first, or it would push these words down. */}
      {listing.state !== 'loading' && elsewhere && (
        <p className={styles.about}>
          Deleted rooms and desks stay here for 7 days, then purge automatically — what Ombrix learned from them stays either way. Restoring
          brings everything back exactly as it was. “Delete permanently” erases the item AND its memory, right now; attention items always
          survive and move to Focus.
        </p>
      )}
    </div>
  )
}

interface Elsewhere {
  label: string
  icon: string
  /** Null when that trash could not be read. */
  count: number | null
  open: () => void
}

/** Files and documents have a trash of their own: whoever looks here for a note is led there. Null until they have answered. */
function useElsewhere(): readonly Elsewhere[] | null {
  const [counts, setCounts] = useState<{ files: number | null; documents: number | null } | null>(null)
  useEffect(() => {
    let isHere = true
    const read = async <T,>(listing: Promise<readonly T[]>) => {
      try {
        return await listing
      } catch (error) {
        console.warn('[trash] another trash could not be read', error)
        return null
      }
    }
    const count = async () => {
      const [files, documents] = await Promise.all([read(api.fileManager.listTrashed()), read(api.documents.listTrashed())])
      // A document that was filed lies in both. The Documents screen has no work widgets.
      const filed = new Set(files?.flatMap((entry) => (entry.kind === 'doc' ? [entry.docId] : [])))
      const others = documents?.filter(({ id, docType }) => docType !== 'widget' && !filed.has(id))
      if (isHere) setCounts({ files: files?.length ?? null, documents: others?.length ?? null })
    }
    void count()
    // The Files panel beside this screen has a trash of its own.
    const stop = watchChanges(() => void count())
    return () => {
      isHere = false
      stop()
    }
  }, [])
  if (!counts) return null
  const { go, goFiles } = useViewStore.getState()
  return [
    { label: 'Notes and files', icon: 'folder', count: counts.files, open: () => goFiles({ inTrash: true }) },
    { label: 'Documents', icon: 'description', count: counts.documents, open: () => go({ kind: 'documents', inTrash: true }) },
  ].filter(({ count }) => count !== 0)
}
