// The pages below the canvas, and how large the open one is and is shown.
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { addPage, deletePage, duplicatePage, spreadsOf } from '../../../../shared/design/pageList.ts'
import { masterForPage, pageNumberOf } from '../../../../shared/design/pages.ts'
import { findDesignSize } from '../../../../shared/design/sizes.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { BarDropdownMenu } from '../../editorKit/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { designTemplates } from '../hub/templates.ts'
import type { DesignContext } from './context.ts'
import styles from './editor.module.css'
import { DesignStartMenu, type PageSize } from './StartMenu.tsx'
import { useDesign } from './session.ts'

const ZOOMS = [0.5, 1, 1.5, 2, 4]
/** Of a page's menu, which stands above its number. */
const MENU_HEIGHT = 80

const showInRail = (button: HTMLButtonElement | null) => button?.scrollIntoView({ block: 'nearest', inline: 'nearest' })

/** "Master A" is an A on the page. */
const letterOf = (name: string) => name.replace(/^Master\s*/, '')

const withSize = (design: DesignBody, { w, h, category }: PageSize): DesignBody => ({ ...design, width: w, height: h, category })

export function PageRail({ context: { session, readOnly }, onDesk }: { context: DesignContext; onDesk: boolean }) {
  const design = useDesign((state) => state.design)
  const notice = useDesign((state) => state.busy ?? state.notice ?? (state.story && 'Esc ends writing'))
  const showsGuides = useDesign((state) => state.showsGuides)
  const zoom = useDesign((state) => state.zoom)
  const { pages, activePage, editingMasterId, width, height } = design
  const fresh = { selected: new Set<string>(), story: null }

  const openPageMenu = (event: React.MouseEvent, index: number) => {
    if (readOnly) return
    event.preventDefault()
    event.stopPropagation()
    const number = pageNumberOf(design, index)
    const { left, top } = event.currentTarget.getBoundingClientRect()
    openMenu({ clientX: left, clientY: top - MENU_HEIGHT }, [
      {
        label: `Duplicate page ${number}`,
        icon: 'file_copy',
        onClick: () => session.changeDesign((one) => duplicatePage(one, index), fresh),
      },
      {
        label: `Delete page ${number}`,
        icon: 'delete',
        danger: true,
        ...(pages.length < 2 && { disabled: true, hint: 'A design keeps at least one page.' }),
        onClick: () => session.changeDesign((one) => deletePage(one, index), fresh),
      },
    ])
  }
  const start = (id: string) => {
    const template = designTemplates().find((one) => one.id === id)
    const size = template && findDesignSize(template.size)
    if (size) session.changeDesign(() => normalizeDesignBody(template.build(size, session.kit)), fresh)
  }
  return (
    <div className={join(styles.rail, !onDesk && styles.clear)} data-testid="design-pages">
      <ol aria-label="Pages">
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
                    onContextMenu={(event) => openPageMenu(event, index)}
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
        <>
          <IconButton
            icon="add"
            label="Add page"
            data-tip="Add a page at the end"
            small
            data-testid="design-add-page"
            onClick={() => session.changeDesign(addPage, fresh)}
          />
          <IconButton
            icon="more_horiz"
            label={`Page ${pageNumberOf(design, activePage)}: more`}
            small
            onClick={(event) => openPageMenu(event, activePage)}
          />
        </>
      )}
      <span className={styles.grow} />
      <span role="status" className={styles.status} data-tip={notice ?? undefined}>
        {notice}
      </span>
      <DesignStartMenu
        width={width}
        height={height}
        readOnly={readOnly}
        onTemplate={start}
        onSize={(size) => session.changeDesign((one) => withSize(one, size))}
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
        onClick={() => session.store.setState({ showsGuides: !showsGuides })}
      />
    </div>
  )
}
