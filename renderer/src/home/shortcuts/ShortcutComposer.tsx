// Fills a box of shortcuts. Every change is kept at once.
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { useSavePause } from '../../lib/savePause.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { usePresenceStore } from '../../lib/stores/presence.ts'
import { BoxRows } from './BoxRows.tsx'
import { composerResultGroups, type ResultItem } from './composerResults.ts'
import { folderOf } from './folderOf.ts'
import styles from './ShortcutComposer.module.css'
import { ShortcutIcon } from './ShortcutIcon.tsx'
import { describeShortcut, normalizeShortcutUrl, siteLabel } from './shortcuts.ts'
import { type HomeShortcut, type ShortcutBox, shortcutKey } from './types.ts'
import { useShortcutLookup } from './useShortcutLookup.ts'

const DELAY_MS = 200
const KINDS: ReadonlySet<string> = new Set(['task', 'folder', 'document', 'widget'])

function useHits(query: string): readonly SearchHit[] {
  const [found, setFound] = useState<{ query: string; hits: readonly SearchHit[] }>({ query: '', hits: [] })
  useEffect(() => {
    if (query.length < 2) return
    let wanted = true
    const timer = setTimeout(() => {
      api.search.query(query).then(
        (hits) => wanted && setFound({ query, hits: hits.filter(({ type }) => KINDS.has(type)) }),
        () => {},
      )
    }, DELAY_MS)
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [query])
  return found.query === query ? found.hits : []
}

interface Props {
  box: ShortcutBox
  onUpdate: (box: ShortcutBox) => void
  onClose: () => void
}

export default function ShortcutComposer({ box, onUpdate, onClose }: Props) {
  const [query, setQuery] = useState('')
  const [name, setName] = useState(box.title ?? '')
  const search = useRef<HTMLInputElement>(null)
  const newest = useRef(box)
  newest.current = box
  const lookup = useShortcutLookup(box.targets)
  const nodes = useNodeStore((state) => state.nodes)
  const documents = useDocumentsStore((state) => state.list)
  const apps = useConnectedAppStore((state) => state.apps)
  const peers = usePresenceStore((state) => state.peers)
  const link = normalizeShortcutUrl(query)
  const hits = useHits(link ? '' : query.trim())
  const groups = useMemo(
    () => composerResultGroups(query, link, { nodes, documents, apps, peers: Object.values(peers), hits }),
    [query, link, nodes, documents, apps, peers, hits],
  )
  const keys = new Set(box.targets.map(shortcutKey))

  const change = (part: Partial<ShortcutBox>) => {
    newest.current = { ...newest.current, ...part }
    onUpdate(newest.current)
  }
  const saveName = () => {
    const title = name.trim()
    if (title !== (newest.current.title ?? '')) change({ title: title || undefined })
  }
  const pause = useSavePause(saveName)
  const close = () => {
    pause.clear()
    saveName()
    onClose()
  }
  const toggle = (target: HomeShortcut) => {
    const key = shortcutKey(target)
    const { targets } = newest.current
    const others = targets.filter((one) => shortcutKey(one) !== key)
    change({ targets: others.length < targets.length ? others : [...targets, target] })
    setQuery('')
    search.current?.focus()
    if (target.kind === 'document' && others.length === targets.length) void nameFolder(target.documentId)
  }
  const nameFolder = async (documentId: string) => {
    const detail = await folderOf(documentId)
    const isThere = (one: HomeShortcut) => one.kind === 'document' && one.documentId === documentId
    if (detail && newest.current.targets.some(isThere)) {
      change({ targets: newest.current.targets.map((one) => (one.kind === 'document' && isThere(one) ? { ...one, detail } : one)) })
    }
  }
  const linkTarget = link && ({ kind: 'url', url: link, label: siteLabel(link) } as const)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !linkTarget) return
    event.preventDefault()
    toggle(linkTarget)
  }

  const row = ({ target, label, icon, tone }: ResultItem, testid: string) => {
    const isIn = keys.has(shortcutKey(target))
    return (
      <button
        key={shortcutKey(target)}
        type="button"
        className={styles.row}
        aria-pressed={isIn}
        data-testid={testid}
        onClick={() => toggle(target)}
      >
        <ShortcutIcon {...{ target, icon, tone }} chipSize={28} glyphSize={16} />
        <span className={styles.words}>{label}</span>
        <small>{describeShortcut(target, lookup).caption}</small>
        {isIn && <SymbolIcon name="check" size={16} />}
      </button>
    )
  }
  return (
    <ModalDialog label="Edit shortcuts" onClose={close} testId="home-shortcut-composer" className={styles.dialog}>
      <header className={styles.head}>
        <input
          className={styles.name}
          aria-label="Box name"
          placeholder="Shortcuts"
          value={name}
          data-testid="home-shortcut-composer-title"
          onChange={(event) => {
            setName(event.target.value)
            pause.touch()
          }}
          onBlur={saveName}
        />
        <Button data-testid="home-shortcut-composer-done" onClick={close}>
          Done
        </Button>
      </header>
      <input
        // biome-ignore lint/a11y/noAutofocus: the dialog opens to be typed into
        autoFocus
        ref={search}
        type="text"
        className="zv-field"
        aria-label="Search shortcuts"
        placeholder="Paste a link, or search desks, rooms, documents, apps"
        value={query}
        data-testid="home-shortcut-composer-input"
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className={styles.results}>
        {!query.trim() && <p className={styles.hint}>Any web link you paste becomes a tile with its own icon.</p>}
        {linkTarget && (
          <button type="button" className={styles.row} data-testid="home-shortcut-composer-add-url" onClick={() => toggle(linkTarget)}>
            <ShortcutIcon target={linkTarget} icon="language" tone="indigo" chipSize={28} glyphSize={16} />
            <span className={styles.words}>{linkTarget.label}</span>
            <small>{link}</small>
            <b>{keys.has(shortcutKey(linkTarget)) ? 'Added' : 'Add link'}</b>
          </button>
        )}
        {groups.map((group) => (
          <section key={group.name}>
            <h3>{group.name}</h3>
            {group.items.map((item, index) =>
              row(item, `home-shortcut-composer-result-${group.name.toLowerCase().replaceAll(' ', '-')}-${index}`),
            )}
          </section>
        ))}
        {query.trim() && !link && !groups.length && <p className={styles.hint}>Nothing matches.</p>}
        {box.targets.length > 0 && <BoxRows targets={box.targets} lookup={lookup} onChange={(targets) => change({ targets })} />}
      </div>
    </ModalDialog>
  )
}
