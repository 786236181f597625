// The pages below the canvas, and how large the open one is and is shown.
import { useEffect, useRef, useState } from 'react'
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { addPage, deletePage, duplicatePage, spreadsOf } from '../../../../shared/design/pageList.ts'
import { masterForPage, pageNumberOf } from '../../../../shared/design/pages.ts'
import { rescaleDesign } from '../../../../shared/design/rescale.ts'
import { findDesignSize } from '../../../../shared/design/sizes.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { BarDropdownMenu } from '../../editorKit/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { useBrandKitStore } from '../brand/brandKit.ts'
import { designTemplates, kitForTemplate } from '../hub/templates.ts'
import { bringIntoView } from './bringIntoView.ts'
import type { DesignContext } from './context.ts'
import styles from './editor.module.css'
import { DesignStartMenu } from './StartMenu.tsx'
import { useDesign } from './session.ts'

const ZOOMS = [0.5, 1, 1.5, 2, 4]
/** Long enough to reach them from the page they belong to. */
const HIDE_MS = 300

const showInRail = (button: HTMLButtonElement | null) => bringIntoView(button, button?.closest('ol'))

/** "Master A" is an A on the page. */
const letterOf = (name: string) => name.replace(/^Master\s*/, '')

export function PageRail({ context: { session, readOnly }, onDesk }: { context: DesignContext; onDesk: boolean }) {
  const design = useDesign((state) => state.design)
  const notice = useDesign((state) => state.busy ?? state.notice ?? (state.story && 'Esc ends writing'))
  const isNotice = useDesign((state) => !state.busy && !!state.notice)
  const showsGuides = useDesign((state) => state.showsGuides)
  const zoom = useDesign((state) => state.zoom)
  const { pages, activePage, editingMasterId, width, height } = design
  const fresh = { selected: new Set<string>(), story: null }

  const list = useRef<HTMLOListElement>(null)
  const [near, setNear] = useState<{ index: number; left: number } | null>(null)
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(leaving.current), [])
  const showTools = (button: HTMLElement, index: number) => {
    clearTimeout(leaving.current)
    const rail = list.current?.parentElement?.getBoundingClientRect()
    if (readOnly || !rail) return
    setNear({ index, left: toStyleLength(button.getBoundingClientRect().left - rail.left) })
  }
  const hideTools = () => {
    clearTimeout(leaving.current)
    leaving.current = setTimeout(() => setNear(null), HIDE_MS)
  }
  const act = (change: (one: DesignBody) => DesignBody) => {
    setNear(null)
    session.changeDesign(change, fresh)
    // The button goes away or would keep the keys.
    session.focus()
  }
  const start = (id: string) => {
    const template = designTemplates().find((one) => one.id === id)
    const size = template && findDesignSize(template.size)
    if (size) act(() => normalizeDesignBody(template.build(size, kitForTemplate(id, useBrandKitStore.getState()))))
  }
  return (
    <div className={join(styles.rail, !onDesk && styles.clear)} data-testid="design-pages">
      {near && pages[near.index] && (
        <div
          className={styles.pageTools}
          style={{ left: near.left }}
          onPointerEnter={() => clearTimeout(leaving.current)}
          onPointerLeave={hideTools}
        >
          {pages.length > 1 && (
            <IconButton
              icon="delete"
              label={`Delete page ${pageNumberOf(design, near.index)}`}
              small
              onClick={() => act((one) => deletePage(one, near.index))}
            />
          )}
          <IconButton
            icon="file_copy"
            label={`Duplicate page ${pageNumberOf(design, near.index)}`}
            small
            onClick={() => act((one) => duplicatePage(one, near.index))}
          />
        </div>
      )}
      <ol ref={list} aria-label="Pages" onScroll={() => setNear(null)}>
        {spreadsOf(design).map((spread) => (
          <li key={pages[spread[0] ?? 0]?.id} className={styles.spread} data-facing={design.facing}>
            {spread.map((index) => {
              const number = pageNumberOf(design, index)
              const master = masterForPage(design, pages[index])
              return (
                <span key={pages[index]?.id} className={styles.leaf}>
                  <button
                    type="button"
                    aria-label={`Page ${number}`}
                    ref={index === activePage ? showInRail : undefined}
                    aria-current={(index === activePage && !editingMasterId) || undefined}
                    data-tip={`Page ${number} — ${master ? master.name : 'no master'}`}
                    onClick={() => {
                      session.goTo(index)
                      session.focus()
                    }}
                    onPointerEnter={(event) => showTools(event.currentTarget, index)}
                    onPointerLeave={hideTools}
                  >
                    {number}
                    {master && <small className={styles.letter}>{letterOf(master.name)}</small>}
                  </button>
                </span>
              )
            })}
          </li>
        ))}
      </ol>
      {!readOnly && (
        <IconButton
          icon="add"
          label="Add page"
          data-tip="Add a page at the end"
          small
          data-testid="design-add-page"
          onClick={() => act(addPage)}
        />
      )}
      <span className={styles.grow} />
      <span role="status" className={styles.status} data-tip={notice ?? undefined}>
        {notice}
      </span>
      {isNotice && <IconButton icon="close" label="Dismiss" small onClick={() => session.tell(null)} />}
      <DesignStartMenu
        width={width}
        height={height}
        readOnly={readOnly}
        onTemplate={start}
        onSize={(size) => {
          session.changeDesign((one) => rescaleDesign(one, size))
          session.focus()
        }}
      />
      <BarDropdownMenu
        icon="zoom_in"
        label="Zoom"
        readOnlySafe
        valueLabel={zoom === null ? 'Fit' : `${Math.round(zoom * 100)}%`}
        items={[
          { label: 'Fit the page', active: zoom === null, run: () => session.store.setState({ zoom: null }) },
          'sep',
          ...ZOOMS.map((value) => ({
            label: `${value * 100}%`,
            active: zoom === value,
            run: () => session.store.setState({ zoom: value }),
          })),
        ]}
        testid="design-zoom"
      />
      <IconButton
        icon={showsGuides ? 'visibility' : 'visibility_off'}
        label={showsGuides ? 'Hide layout guides' : 'Show layout guides'}
        small
        on={showsGuides}
        onClick={() => {
          session.store.setState({ showsGuides: !showsGuides })
          session.focus()
        }}
      />
    </div>
  )
}
