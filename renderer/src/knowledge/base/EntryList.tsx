// The entries that people keep, then those that mirror the workspace. Only what can be seen is drawn.
import { useVirtualizer } from '@tanstack/react-virtual'
import { useEffect, useMemo, useRef } from 'react'
import type { KnowledgeEntry } from '../../../../shared/records/knowledge.ts'
import { sourceLook } from '../../assistant/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import styles from './KnowledgeBase.module.css'

const MOST_TAGS = 4
const PREVIEW = 160

type Row = KnowledgeEntry | 'mirrors'
/** Two thousand mirrors must not bury ten entries of one's own. */
function rowsOf(entries: readonly KnowledgeEntry[]): Row[] {
  const isOwn = ({ source, pinned }: KnowledgeEntry) => !source || pinned
  const mirrors = entries.filter((entry) => !isOwn(entry))
  return [...entries.filter(isOwn), ...(mirrors.length ? ['mirrors' as const, ...mirrors] : [])]
}

/** Tags of what mirrors the workspace are names for the map. People want to know what it is. */
function tagsOf({ source, tags }: KnowledgeEntry): readonly string[] {
  if (!source) return tags.slice(0, MOST_TAGS)
  const [first = '', kind = ''] = tags
  if (source.kind === 'node') return [kind === 'folder' ? 'Room' : 'Desk']
  return [sourceLook(source.kind === 'file' ? 'file' : source.kind === 'widget' ? first : kind).place]
}

function EntryRow({ entry, current, onChoose }: { entry: KnowledgeEntry; current: boolean; onChoose: () => void }) {
  const preview = entry.body
    .slice(0, PREVIEW)
    // The lines around the cells of a table.
    .replace(/^\|[-| ]*$|^\| | \|$/gm, '')
    .replace(/[#*_>`\s]+/g, ' ')
    .trim()
  return (
    <button type="button" className={styles.entry} aria-current={current || undefined} onClick={onChoose}>
      <b>
        {entry.pinned && <SymbolIcon name="push_pin" size={14} />}
        <span>{entry.title || 'Untitled'}</span>
      </b>
      {preview && <small>{preview}</small>}
      {entry.tags.length > 0 && (
        <span className={styles.tagsOf}>
          {tagsOf(entry).map((tag) => (
            <Chip key={tag}>{tag}</Chip>
          ))}
        </span>
      )}
    </button>
  )
}

interface Props {
  entries: readonly KnowledgeEntry[]
  current: string | null
  onChoose: (id: string) => void
}
export function EntryList({ entries, current, onChoose }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useMemo(() => rowsOf(entries), [entries])
  const keyOf = (at: number) => {
    const row = rows[at]
    return typeof row === 'object' ? row.id : 'mirrors'
  }
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => 78,
    getItemKey: keyOf,
    overscan: 8,
    // Until it is measured, the first entries are drawn.
    initialRect: { width: 300, height: 600 },
  })
  const place = rows.findIndex((row) => typeof row === 'object' && row.id === current)
  useEffect(() => {
    if (place >= 0) virtualizer.scrollToIndex(place, { align: 'auto' })
  }, [place, virtualizer])
  return (
    <div ref={scroller} className={styles.entries}>
      <div style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ key, index, start }) => {
          const row = rows[index]
          return (
            <div key={key} ref={virtualizer.measureElement} data-index={index} style={{ transform: `translateY(${start}px)` }}>
              {typeof row === 'object' ? (
                <EntryRow entry={row} current={row.id === current} onChoose={() => onChoose(row.id)} />
              ) : (
                <SectionLabel className={styles.mirrors}>From your workspace</SectionLabel>
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
}
