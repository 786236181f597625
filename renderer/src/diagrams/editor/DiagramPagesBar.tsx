// The pages below the canvas, and what is selected.
import { useEffect, useMemo, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { diagramPageList } from '../../../../shared/diagrams/pages.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { NameField } from '../../lib/NameField.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { addPage, deletePage, duplicatePage, movePage, renamePage } from '../actions/pages.ts'
import type { DiagramContext } from './context.ts'
import styles from './editor.module.css'
import { pageOf, useDiagramAtRest } from './session.ts'

/** Of the page's menu, which stands above its tab. */
const MENU_HEIGHT = 208
const SECOND_PRESS_MS = 300

function Summary() {
  const status = useDiagramAtRest((state) => state.status)
  const text = useDiagramAtRest((state) => {
    const { nodes, edges } = state.selection
    const chosen = [...(nodes.size ? [counted(nodes.size, 'shape')] : []), ...(edges.size ? [counted(edges.size, 'line')] : [])]
    if (chosen.length) return `${chosen.join(' · ')} selected`
    const page = pageOf(state)
    return `${counted(page.nodes.length, 'shape')} · ${counted(page.edges.length, 'line')}`
  })
  return (
    <span role="status" className={styles.summary} data-tip={status ?? undefined}>
      {status ?? text}
    </span>
  )
}

export function DiagramPagesBar({ context }: { context: DiagramContext }) {
  const { session, readOnly, singlePage, onDesk } = context
  const names = useDiagramAtRest((state) => JSON.stringify(diagramPageList(state.body).map(({ id, name }) => [id, name])))
  const current = useDiagramAtRest((state) => state.page)
  const layers = useDiagramAtRest((state) => pageOf(state).layers?.length ?? 0)
  const isOpen = useDiagramAtRest((state) => state.panels.includes('layers'))
  const [renaming, setRenaming] = useState<number | null>(null)
  const pages = useMemo(() => JSON.parse(names) as [id: string, name: string][], [names])
  /** The menu waits for a second press, which renames. */
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(waiting.current), [])

  // The keys go on with the page, as after every other command.
  const add = () => {
    addPage(session)
    session.focus()
  }
  const openPageMenu = (button: Element, index: number) => {
    const name = pages[index]?.[1] ?? ''
    const [first, last] = [index === 0, index === pages.length - 1]
    const remove = async () => {
      if (await askToConfirm({ title: `Delete "${name}"?`, body: 'Undo can bring it back.', confirmLabel: 'Delete page' }))
        deletePage(session, index)
    }
    const { left, top } = button.getBoundingClientRect()
    openMenu(
      { clientX: left, clientY: top - MENU_HEIGHT },
      [
        { label: 'Rename', icon: 'edit', onClick: () => setRenaming(index) },
        { label: 'Duplicate', icon: 'control_point_duplicate', onClick: () => duplicatePage(session, index) },
        {
          label: 'Move left',
          icon: 'arrow_back',
          onClick: () => movePage(session, index, index - 1),
          ...(first && { disabled: true, hint: 'This is the first page.' }),
        },
        {
          label: 'Move right',
          icon: 'arrow_forward',
          onClick: () => movePage(session, index, index + 1),
          ...(last && { disabled: true, hint: 'This is the last page.' }),
        },
        { separator: true },
        {
          label: 'Delete page',
          icon: 'delete',
          danger: true,
          onClick: () => void remove(),
          ...(first && last && { disabled: true, hint: 'A diagram keeps at least one page.' }),
        },
      ],
      { label: `Page ${name}`, refocus: () => session.focus() },
    )
  }

  return (
    <div className={join(styles.pages, !onDesk && styles.clear)} data-testid="diagram-pages">
      {!singlePage && (
        <div role="tablist" aria-label="Pages">
          {pages.map(([id, name], index) =>
            renaming === index ? (
              <NameField
                key={id}
                start={name}
                className={styles.pageName}
                aria-label="Name of the page"
                onSave={(next, { run }) => renamePage(session, index, next, run)}
                onDone={(_, isByKey) => {
                  setRenaming(null)
                  if (isByKey) session.focus()
                }}
              />
            ) : (
              <button
                key={id}
                type="button"
                role="tab"
                aria-selected={index === current}
                className={join(styles.page, index === current && styles.currentPage)}
                onClick={(event) => {
                  clearTimeout(waiting.current)
                  if (index === current) {
                    const button = event.currentTarget
                    // Keys press once.
                    const wait = event.detail ? SECOND_PRESS_MS : 0
                    // Whoever has gone on to a shape meanwhile writes there.
                    const open = () => document.activeElement === button && openPageMenu(button, index)
                    if (!readOnly && event.detail < 2) waiting.current = setTimeout(open, wait)
                    return
                  }
                  session.gotoPage(index)
                  session.focus()
                }}
                onDoubleClick={() => {
                  clearTimeout(waiting.current)
                  if (!readOnly) setRenaming(index)
                }}
              >
                {name}
                {index === current && !readOnly && <SymbolIcon name="expand_more" size={14} />}
              </button>
            ),
          )}
        </div>
      )}
      {!singlePage && !readOnly && (
        <button type="button" className={styles.addPage} aria-label="Add page" data-tip="Add page" onClick={add}>
          <SymbolIcon name="add" size={16} />
        </button>
      )}
      <span className={styles.grow} />
      <Summary />
      <button
        type="button"
        className={join(styles.layers, isOpen && styles.currentPage)}
        aria-label="Layers"
        aria-pressed={isOpen}
        {...(isOpen && { 'aria-controls': 'shell-panel-layers' })}
        data-tip="Layers"
        onMouseDown={keepFocus}
        onClick={() => session.togglePanel('layers')}
      >
        <SymbolIcon name="layers" size={16} />
        {layers > 0 && layers}
      </button>
    </div>
  )
}
