// Gathers widgets that stand on other desks and opens a new desk that holds them all.
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { contentToPlainText } from '../../../../shared/contentText/plainText.ts'
import { BARE_ID, extractSearchText } from '../../../../shared/contentText/searchText.ts'
import { counted } from '../../../../shared/counted.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { LEAST_LETTERS, useSearch } from '../search/useSearch.ts'
import styles from './AssembleDeskView.module.css'
import { type Assembled, assembleDesk, isWorkWidget } from './assemble.ts'
import { isSameWidget, useFoundWidgets } from './useFoundWidgets.ts'

const PAUSE_MS = 220
const PREVIEW = 120
const items = (count: number) => counted(count, 'item')
/** Its words; what it stores beside them says nothing. */
const previewOf = (content: string) => (BARE_ID.test(content) ? '' : contentToPlainText(extractSearchText(content)).slice(0, PREVIEW))

interface RowProps {
  kind: string | null | undefined
  title: string
  desk: string
  snippet: string
  checked: boolean
  onPick: () => void
}
function AssembleItemRow({ kind, title, desk, snippet, checked, onPick }: RowProps) {
  const entry = findWidgetKind(kind ?? '')
  return (
    <li>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the check is its control */}
      <label className={styles.item}>
        <Check checked={checked} onChange={onPick} aria-label={`${title}, ${desk}`} />
        <SymbolIcon name={entry?.icon ?? 'widgets'} size={18} style={toneStyle(entry?.tone)} />
        <span>
          <b>{title}</b>
          <small>{[desk, snippet === title ? '' : snippet].filter(Boolean).join(' · ')}</small>
        </span>
      </label>
    </li>
  )
}

const has = (widgets: readonly Widget[], wanted: Widget) => widgets.some((widget) => isSameWidget(widget, wanted))

/** Many things are called "Table": the desk tells them apart. */
function useDeskNames() {
  const nodes = useNodeStore((state) => state.nodes)
  return (ids: readonly string[]): string => {
    const [first, ...others] = nodes.filter(({ id }) => ids.includes(id)).map(({ title }) => title || 'Untitled desk')
    return others.length ? `${first} and ${counted(others.length, 'other desk')}` : (first ?? '')
  }
}

const NOTHING_YET: { ids: readonly string[]; name: string; synced: boolean } = { ids: [], name: '', synced: true }

/** `begun`: what had been collected when the screen was left. */
function usePicks(begun: readonly string[], keep: (ids: readonly string[]) => void) {
  const [collected, setCollected] = useState<readonly Widget[]>([])
  const [related, setRelated] = useState<readonly Widget[]>([])
  const chosen = useRef<readonly Widget[]>([])
  const collect = (next: readonly Widget[]) => {
    chosen.current = next
    setCollected(next)
    keep(next.map(({ id }) => id))
  }
  const takeUp = useEffectEvent(async () => {
    if (!begun.length) return
    const found = await Promise.all(begun.map((id) => api.widgets.get(id).catch(() => null)))
    collect([...found.filter((one): one is Widget => !!one && !has(chosen.current, one)), ...chosen.current])
  })
  useEffect(() => void takeUp(), [])
  const pick = async (widget: Widget) => {
    setRelated((before) => before.filter((one) => !isSameWidget(one, widget)))
    if (has(chosen.current, widget)) return collect(chosen.current.filter((one) => !isSameWidget(one, widget)))
    collect([...chosen.current, widget])
    // Only offers: what cannot be read of them is not missed.
    const ids = await api.context.related(widget.id).catch(() => [])
    const linked = await Promise.all(ids.map((one) => api.widgets.get(one).catch(() => null)))
    setRelated((before) => [
      ...before,
      ...linked.filter((one): one is Widget => !!one && isWorkWidget(one) && !has(chosen.current, one) && !has(before, one)),
    ])
  }
  return { collected, related, pick }
}

export default function AssembleDeskView() {
  const [text, setText] = useState('')
  const query = text.trim()
  const { hits, searching, failed } = useSearch(query, PAUSE_MS)
  const { found, failed: unread } = useFoundWidgets(hits)
  const deskNames = useDeskNames()
  const organisation = useOrgStore((state) => state.activeOrgId)
  const [{ ids, name, synced }, keep, forget] = useKeptWords(`desk to assemble ${organisation}`, NOTHING_YET)
  const { collected, related, pick } = usePicks(ids, (next) => keep((before) => ({ ...before, ids: next })))
  const [creating, setCreating] = useState(false)
  const made = useRef<Assembled>({ copied: new Set() })
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => input.current?.focus(), [])

  const create = async () => {
    setCreating(true)
    const ready = openWhenReady()
    try {
      const desk = await assembleDesk(name, collected, synced, made.current)
      forget()
      ready('Your new desk is there.', () => openDeskById(desk.id))
    } catch {
      showNotice({ text: 'Not everything could be copied. Press the button again to go on.', icon: 'error' }, 10_000)
    } finally {
      setCreating(false)
    }
  }
  const isTooShort = query.length < LEAST_LETTERS
  return (
    <div className={styles.page} data-testid="assemble-screen">
      <PageHeader title="Assemble a desk" subtitle="Search your workspace, gather related items, and open a new desk that holds them." />
      <input
        ref={input}
        type="search"
        className={`zv-field ${styles.search}`}
        aria-label="Search work widgets"
        placeholder="Search work widgets across every desk"
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      {!isTooShort &&
        (found?.length ? (
          <ul className={styles.list} aria-label="Found work widgets">
            {found.map(({ widget, snippet, deskIds }) => (
              <AssembleItemRow
                key={widget.id}
                kind={widget.kind}
                title={widgetDisplayTitle(widget)}
                desk={deskNames(deskIds)}
                snippet={snippet}
                checked={has(collected, widget)}
                onPick={() => void pick(widget)}
              />
            ))}
          </ul>
        ) : (
          !searching &&
          (found || failed || unread) && (
            <p className={styles.none}>
              {failed || unread ? 'The search did not work. Change a word to try it again.' : 'No matching work widgets.'}
            </p>
          )
        ))}
      {related.length > 0 && (
        <section>
          <h2>Related to what you picked</h2>
          <ul className={styles.list}>
            {related.map((widget) => (
              <AssembleItemRow
                key={widget.id}
                kind={widget.kind}
                title={widgetDisplayTitle(widget)}
                desk={deskNames([widget.taskId])}
                snippet={previewOf(widget.content)}
                checked={has(collected, widget)}
                onPick={() => void pick(widget)}
              />
            ))}
          </ul>
        </section>
      )}
      {collected.length > 0 && (
        <section className={styles.tray}>
          <h2>{items(collected.length)} collected</h2>
          <ul className={styles.chips}>
            {collected.map((widget) => (
              <li key={widget.id}>
                <SymbolIcon name={findWidgetKind(widget.kind)?.icon ?? 'widgets'} size={14} />
                <span>{widgetDisplayTitle(widget)}</span>
                <button type="button" aria-label={`Remove ${widgetDisplayTitle(widget)}`} onClick={() => void pick(widget)}>
                  <SymbolIcon name="close" size={14} />
                </button>
              </li>
            ))}
          </ul>
          <Check checked={synced} onChange={(next) => keep((before) => ({ ...before, synced: next }))} label="Keep synced across desks" />
          <p className={styles.hint}>
            {synced
              ? 'Edits to these will stay in sync everywhere they appear.'
              : 'Disconnected copies, they will not stay in sync with the originals.'}
          </p>
          <div className={styles.create}>
            <input
              type="text"
              className="zv-field"
              aria-label="New desk name"
              placeholder="New desk name"
              value={name}
              onChange={(event) => keep((before) => ({ ...before, name: event.target.value }))}
            />
            <Button tone="primary" icon="add" disabled={creating} onClick={() => void create()}>
              Create desk with {items(collected.length)}
            </Button>
          </div>
        </section>
      )}
      {isTooShort && !collected.length && (
        <EmptyState icon="dashboard_customize" title="Gather what belongs together" className={styles.empty}>
          Search for a work widget, tick the ones you want, and pull in the related items it surfaces. Then open a fresh desk that holds
          them all, synced or as standalone copies.
        </EmptyState>
      )}
    </div>
  )
}
