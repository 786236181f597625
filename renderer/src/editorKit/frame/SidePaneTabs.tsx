// The pane at the right of an editor: one of several, or folded to a narrow edge.
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { useDocumentAround } from '../embeds/WorkWidgetEmbed.tsx'
import styles from './SidePane.module.css'
import { SIDE_PANE_ID, useShell } from './shell.ts'
import type { SidePane } from './types.ts'

/**
 * Shows one of several panes beside the editor, or a narrow edge of buttons when no pane matches
 * `activeId`. The owner holds the active id, and opening, switching and folding all go through
 * `onChange`, with null meaning folded. Effects react to the pane actually shown: they raise it in
 * the shell, move focus on opening, and remember in a module variable which document had its
 * history open, so that a newly mounted editor can open it again.
 */
export interface SidePaneTabsProps {
  panes: readonly SidePane[]
  /** Null while folded. */
  activeId: string | null
  onChange: (id: string | null) => void
  width?: number
  testid: string
  collapseTestid?: string
}

/** The document whose versions are open: going back to one begins a new editor, and the list must not vanish with the old one. */
let versionsOf: string | null = null

/**
 * The hooks stand before the early returns for the empty and folded cases, because React needs
 * them in the same order on each render. The body is keyed by pane id, so switching panes mounts
 * the new content afresh instead of reusing the old state.
 */
export function SidePaneTabs({ panes, activeId, onChange, width = 300, testid, collapseTestid }: SidePaneTabsProps) {
  const { pillCorner, sheetPanels, raise } = useShell()
  // The pane shown last, kept through folding so that the expand button can bring it back.
  const last = useRef<string | null>(null)
  const pane = useRef<HTMLElement>(null)
  const active = panes.find((pane) => pane.id === activeId)
  // Derived from the pane found, not from `activeId`. An id that matches no pane therefore counts
  // as folded in everything below.
  const shownId = active?.id

  useLayoutEffect(() => {
    if (shownId === undefined) return
    last.current = shownId
    raise('side')
    // In a narrow pane its tab may lie outside.
    pane.current?.querySelector('[role=tab][aria-selected=true]')?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' })
  }, [shownId, raise])

  const documentId = useDocumentAround()
  // biome-ignore lint/correctness/useExhaustiveDependencies: only as an editor begins
  useLayoutEffect(() => {
    // Runs once per mount and reopens the history if the same document had it open before. Without
    // a document id, or without a history pane here, nothing happens.
    if (!active && documentId && documentId === versionsOf && panes.some(({ id }) => id === 'history')) onChange('history')
  }, [])
  useEffect(() => {
    // This must stay a passive effect. On mounting, layout effects run first, so the check above
    // reads the remembered document before a folded pane overwrites it with null here. There is no
    // cleanup on unmounting either, which is what lets the value outlive the old editor.
    versionsOf = shownId === 'history' ? documentId : null
  }, [shownId, documentId])

  const open = shownId !== undefined
  // Starts with the current state, so a pane that is already open on mounting does not take the
  // focus. Switching from one pane to another keeps `open` true and does not move it either.
  const wasOpen = useRef(open)
  useEffect(() => {
    // It was opened to write there. On a canvas the letters would be commands.
    if (open && !wasOpen.current) pane.current?.querySelector<HTMLElement>('[data-first-words]')?.focus()
    wasOpen.current = open
  }, [open])
  useEffect(() => {
    // Escape folds the pane only while panels lie over the editor as sheets; beside the editor it
    // keeps its place.
    if (!sheetPanels || !open) return
    const onKey = (event: globalThis.KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented) onChange(null)
    }
    // Whatever lies further inside hears Escape first and keeps it.
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [sheetPanels, open, onChange])

  if (!panes.length) return null
  if (!active) {
    // Falls back to the first pane when none has been open yet, or when the last one is no longer
    // offered.
    const reopen = panes.find((pane) => pane.id === last.current) ?? panes[0]
    return (
      <div id={SIDE_PANE_ID} className={styles.edge} data-testid={`${testid}-edge`} data-tip-side="left">
        <IconButton
          icon="left_panel_open"
          label="Show the side pane"
          small
          data-testid={`${testid}-expand`}
          onClick={() => reopen && onChange(reopen.id)}
        />
        <hr />
        <div role="tablist" aria-label="Side panes" aria-orientation="vertical" className={styles.edgeTabs}>
          {panes.map((pane) => (
            <button
              key={pane.id}
              type="button"
              role="tab"
              aria-selected={false}
              aria-label={`Open ${pane.title}`}
              data-tip={pane.title}
              data-testid={`${testid}-open-${pane.id}`}
              className={styles.edgeButton}
              onClick={() => onChange(pane.id)}
            >
              <SymbolIcon name={pane.icon} size={16} />
              {pane.badge && <b>{pane.badge}</b>}
            </button>
          ))}
        </div>
      </div>
    )
  }

  const onTabKey = (event: KeyboardEvent<HTMLElement>) => {
    // The click makes the selection follow the focus. It happens only when `moveFocus` reports
    // that it handled the key, so other keys do not click the tab again.
    if (moveFocus(event, '[role=tab]')) (document.activeElement as HTMLElement | null)?.click()
  }
  // Reserves room at the bottom of the body for what the shell puts in the corner; a sheet gets no
  // such padding.
  const clear = pillCorner && !sheetPanels
  return (
    <aside
      ref={pane}
      id={SIDE_PANE_ID}
      aria-label={active.title}
      data-pane={active.id}
      data-sheet={sheetPanels ? 'true' : undefined}
      data-testid={active.testid ?? testid}
      className={join(styles.pane, sheetPanels && styles.over)}
      style={sheetPanels ? undefined : { width }}
    >
      <header>
        {panes.length > 1 ? (
          <div role="tablist" aria-label="Side panes" className={styles.tabs} onKeyDown={onTabKey}>
            {panes.map((pane) => {
              // Also decides the tab stop: Tab reaches the active tab, and the arrows lead to the
              // others.
              const here = pane === active
              return (
                <button
                  key={pane.id}
                  type="button"
                  role="tab"
                  aria-selected={here}
                  tabIndex={here ? 0 : -1}
                  data-testid={pane.tabTestid ?? `${testid}-tab-${pane.id}`}
                  className={here ? styles.on : undefined}
                  onClick={() => onChange(pane.id)}
                >
                  {pane.title}
                  {pane.badge && <b>{pane.badge}</b>}
                </button>
              )
            })}
          </div>
        ) : (
          <h2>
            <SymbolIcon name={active.icon} size={16} />
            {active.title}
          </h2>
        )}
        <IconButton
          icon="right_panel_close"
          label="Collapse the side pane"
          small
          data-testid={collapseTestid ?? `${testid}-collapse`}
          data-shell-role="sidepane-collapse"
          onClick={() => onChange(null)}
        />
      </header>
      <div
        key={active.id}
        role="tabpanel"
        aria-label={active.title}
        className={styles.body}
        data-pill-clear={clear ? '' : undefined}
        style={clear ? { paddingBottom: 'var(--zv-corner-stack-bottom, 0px)' } : undefined}
      >
        {active.render()}
      </div>
    </aside>
  )
}
