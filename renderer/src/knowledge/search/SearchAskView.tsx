// One box for the whole workspace: it finds while the user types, and writes an answer from what it found when asked.
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { shortcutLabel } from '../../../../shared/commands.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../../lib/api/index.ts'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { entityRefForItem } from '../../lib/catalogue/entityVisual.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { searchEverything } from '../../lib/services/commandPalette.ts'
import { openSearchHit } from '../../lib/services/searchHits.ts'
import { AnswerPanel } from './AnswerPanel.tsx'
import { lookOfHit } from './hitLook.ts'
import styles from './SearchAskView.module.css'
import { useAsk } from './useAsk.ts'
import { LEAST_LETTERS, useSearch } from './useSearch.ts'

const ASK_KEYS = shortcutLabel(['mod', 'enter'], api.platform)

interface RowProps {
  id: string
  hit: SearchHit
  active: boolean
  onPoint: () => void
}
function SearchHitRow({ id, hit, active, onPoint }: RowProps) {
  const own = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (active) own.current?.scrollIntoView({ block: 'nearest' })
  }, [active])
  const { icon, tone, label } = lookOfHit(hit)
  const entity = entityRefForItem({ kind: hit.type, widgetKind: hit.widgetKind, docType: hit.docType })
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search box has the keys of its list
    <div
      ref={own}
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={active}
      className={styles.hit}
      onMouseMove={active ? undefined : onPoint}
      onClick={() => openSearchHit(hit)}
    >
      <span className={styles.icon} style={toneStyle(tone)}>
        {entity ? <EntityIcon {...entity} fallback={icon} size={20} /> : <SymbolIcon name={icon} size={20} />}
      </span>
      <span className={styles.words}>
        <b>{hit.title || 'Untitled'}</b>
        {hit.snippet && hit.snippet !== hit.title && <small>{hit.snippet}</small>}
      </span>
      <Chip>{label}</Chip>
    </div>
  )
}

export default function SearchAskView() {
  const [text, setText] = useState('')
  const query = text.trim()
  const { hits, searching, failed } = useSearch(query)
  const { state, ask, forget } = useAsk()
  const [active, setActive] = useState(-1)
  const list = useId()
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => input.current?.focus(), [])
  useEffect(() => setActive(hits.length ? 0 : -1), [hits])
  // Whoever types fast and presses Enter means what these words find, not what still stands there.
  const opensNext = useRef(false)
  useEffect(() => {
    if (searching || !opensNext.current) return
    opensNext.current = false
    if (hits[0]) openSearchHit(hits[0])
  }, [searching, hits])

  const isTooShort = query.length < LEAST_LETTERS
  const onKeyDown = (event: KeyboardEvent) => {
    // Until a word is composed, its keys belong to the input method.
    if (event.nativeEvent.isComposing) return
    const hit = hits[active]
    if (event.key === 'ArrowDown') setActive(Math.min(active + 1, hits.length - 1))
    else if (event.key === 'ArrowUp') setActive(Math.max(active - 1, hits.length ? 0 : -1))
    else if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) void ask(query)
    else if (event.key === 'Enter' && searching) opensNext.current = true
    else if (event.key === 'Enter' && hit) openSearchHit(hit)
    else return
    event.preventDefault()
  }

  return (
    <div className={styles.page} data-testid="search-screen">
      <PageHeader title="Search" subtitle="Find tasks, documents, knowledge and files, and ask for an answer" />
      <div className={styles.box}>
        <SymbolIcon name="search" size={20} />
        <input
          ref={input}
          type="text"
          role="combobox"
          aria-label="Search your workspace"
          aria-expanded={hits.length > 0}
          aria-controls={list}
          aria-activedescendant={hits[active] ? `${list}-${active}` : undefined}
          autoComplete="off"
          spellCheck={false}
          placeholder={`Search everything. Up and down to move, Enter to open, ${ASK_KEYS} to ask`}
          value={text}
          onChange={(event) => {
            setText(event.target.value)
            opensNext.current = false
            forget()
          }}
          onKeyDown={onKeyDown}
        />
        <Button tone="soft" icon="auto_awesome" disabled={isTooShort || state.kind === 'asking'} onClick={() => void ask(query)}>
          {state.kind === 'asking' ? 'Asking…' : 'Ask'}
        </Button>
      </div>
      <AnswerPanel state={state} />
      {isTooShort ? (
        state.kind === 'idle' && (
          <EmptyState icon="search" title="One box for the whole workspace" className={styles.idle}>
            Search your tasks, documents, knowledge and files, and press {ASK_KEYS} to get a plain-language answer grounded in your own
            content.
          </EmptyState>
        )
      ) : (
        <section className={styles.results}>
          <h2>
            Results
            {!searching && (
              <span>
                {hits.length} {hits.length === 1 ? 'result' : 'results'}
              </span>
            )}
          </h2>
          {hits.length > 0 ? (
            <div id={list} role="listbox" aria-label="Search results" className={styles.list}>
              {hits.map((hit, at) => (
                <SearchHitRow
                  key={`${hit.type} ${hit.id}`}
                  id={`${list}-${at}`}
                  hit={hit}
                  active={at === active}
                  onPoint={() => setActive(at)}
                />
              ))}
            </div>
          ) : (
            <div className={styles.none}>
              <p role="status">
                {searching ? 'Searching…' : failed ? 'Search failed. Try again.' : 'Nothing matches that yet. Try different words.'}
              </p>
              {!searching && !failed && (
                <Button tone="plain" small onClick={() => searchEverything(query)}>
                  Look among screens, commands and settings
                </Button>
              )}
            </div>
          )}
        </section>
      )}
    </div>
  )
}
