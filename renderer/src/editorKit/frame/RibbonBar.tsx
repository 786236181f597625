// The bar of an editor: menus and tabs in one row, the controls of the chosen tab below. What does not fit is folded away, never cut.
import { type KeyboardEvent, type ReactNode, type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus, RibbonReadOnly } from '../bar/barState.ts'
import { rememberBeforeBar } from '../bar/beforeBar.ts'
import { foldRibbonTabs, RIBBON_CHROME } from './foldRibbonTabs.ts'
import styles from './Ribbon.module.css'
import { RibbonMore } from './RibbonMore.tsx'
import { RibbonStrip } from './RibbonStrip.tsx'
import type { BarHandle, RibbonTab } from './types.ts'

/**
 * Draws the tab row of an editor and, unless collapsed, the active tab's controls in a strip
 * below. Each layout measurement stores widths in state, the next render passes them to
 * `foldRibbonTabs`, and the answer splits the visible tabs between the row and the "More" menu.
 * The owner holds the active tab and the collapsed flag; this component asks for changes through
 * callbacks. Clicks, arrow keys and the "More" menu share `select`, so they follow the same rules.
 */
export interface RibbonBarProps<Context> {
  tabs: readonly RibbonTab<Context>[]
  ctx: Context
  activeTab: string
  onTabChange: (id: string) => void
  collapsed?: boolean
  onCollapsedChange: (collapsed: boolean) => void
  pinnedStart?: ReactNode
  rightSlot?: ReactNode
  menuBar?: ReactNode
  readOnly?: boolean
  barRef?: Ref<BarHandle>
  testid: string
}

interface Widths {
  available: number
  menuWidth: number
  tabs: Readonly<Record<string, number>>
}

export function RibbonBar<Context>(props: RibbonBarProps<Context>) {
  const { tabs, ctx, activeTab, onTabChange, collapsed = false, onCollapsedChange, menuBar, readOnly = false, barRef, testid } = props
  const row = useRef<HTMLDivElement>(null)
  const menus = useRef<HTMLDivElement>(null)
  const copy = useRef<HTMLDivElement>(null)
  const [widths, setWidths] = useState<Widths | null>(null)
  const [menusShown, setMenusShown] = useState(false)
  // Whether the tab was already active when a click sequence began. A ref is enough because
  // nothing drawn depends on it.
  const wasActive = useRef(false)

  const visible = tabs.filter((tab) => tab.visible?.(ctx) ?? true)
  // The requested tab may be hidden in the current context. Then the first visible tab that is not
  // contextual stands in, then the first visible one; with no visible tabs this is undefined and
  // no strip is drawn.
  const active = visible.find((tab) => tab.id === activeTab) ?? visible.find((tab) => !tab.contextual) ?? visible[0]
  const activeId = active?.id
  const change = useRef(onTabChange)
  change.current = onTabChange
  useEffect(() => {
    if (activeId !== undefined && activeId !== activeTab) change.current(activeId)
  }, [activeId, activeTab])

  useImperativeHandle(barRef, () => ({
    focusBar: () => row.current?.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus(),
  }))

  // One string stands for the ids and words of the visible tabs, such as
  // "home\nHome\tinsert\nInsert". Strings compare by value, so a freshly filtered array with the
  // same tabs does not set up the observer again.
  const labels = visible.map((tab) => `${tab.id}\n${tab.label}`).join('\t')
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words have other widths
  useLayoutEffect(() => {
    const whole = row.current
    if (!whole) return
    // Only what folding does not change is measured: the row, a copy of the tabs and the menus' own width.
    const measure = () => {
      // The hidden copy holds all the visible tabs, folded or not. Measuring the real row instead
      // would make the widths depend on the fold they decide, and the two could chase each other.
      const copies = [...(copy.current?.children ?? [])] as HTMLElement[]
      setWidths({
        available: whole.clientWidth,
        menuWidth: Math.ceil(menus.current?.scrollWidth ?? 0),
        tabs: Object.fromEntries(copies.map((element) => [element.dataset.tab ?? '', Math.ceil(element.offsetWidth)])),
      })
    }
    // Measured in a layout effect, so the folded row is rendered before the browser paints and the
    // unfolded one does not flash first.
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(whole)
    if (menus.current) observer.observe(menus.current)
    return () => observer.disconnect()
  }, [labels])

  // Before the first measurement, or while the row has no width, nothing is folded. A tab that has
  // just become visible counts as 0 wide until the layout effect measures it. Contextual tabs and
  // the active one are marked `keep`, which is how a tab chosen from "More" asks for a place in
  // the row.
  const fold = widths?.available
    ? foldRibbonTabs({
        available: widths.available,
        menuWidth: widths.menuWidth,
        chrome: RIBBON_CHROME,
        tabs: visible.map((tab) => ({ id: tab.id, width: widths.tabs[tab.id] ?? 0, keep: !!tab.contextual || tab === active })),
      })
    : { foldMenus: false, folded: [] }
  const shown = visible.filter((tab) => !fold.folded.includes(tab.id))
  const folded = visible.filter((tab) => fold.folded.includes(tab.id))

  useEffect(() => {
    if (!menusShown) return
    const onKey = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      setMenusShown(false)
    }
    const onPress = (event: PointerEvent) => {
      const target = event.target as Element
      // The menu button and the menus both carry `data-ribbon-menus`. If a press on the button
      // closed the menus here, its click would open them again. An opened menu is recognised by
      // its role, wherever in the page it is drawn.
      if (!target.closest?.('[role=menu]') && !target.closest?.('[data-ribbon-menus]')) setMenusShown(false)
    }
    // After the open menu, which takes Escape first.
    document.addEventListener('keydown', onKey, true)
    document.addEventListener('pointerdown', onPress, true)
    return () => {
      document.removeEventListener('keydown', onKey, true)
      document.removeEventListener('pointerdown', onPress, true)
    }
  }, [menusShown])

  const select = (id: string) => {
    // Picking the active tab changes nothing, not even a collapsed ribbon; the double-click
    // handler deals with that. Picking another tab also unfolds the strip.
    if (id === activeId) return
    onTabChange(id)
    if (collapsed) onCollapsedChange(false)
  }
  const onTabKey = (event: KeyboardEvent<HTMLElement>) => {
    const index = shown.findIndex((tab) => tab.id === activeId)
    // Positions count within the shown tabs, so the arrows pass over folded ones. Adding the
    // length before the remainder wraps both ends: with 5 tabs, left from 0 gives (-1 + 5) % 5 =
    // 4, and right from 4 gives (5 + 5) % 5 = 0.
    const to = { ArrowRight: index + 1, ArrowLeft: index - 1, Home: 0, End: shown.length - 1 }[event.key]
    if (to !== undefined) {
      event.preventDefault()
      const next = shown[(to + shown.length) % shown.length]
      if (!next) return
      select(next.id)
      // The hidden copies carry `data-tab` too, and `[role=tab]` is what keeps them out of this
      // search.
      row.current?.querySelector<HTMLElement>(`[role=tab][data-tab="${CSS.escape(next.id)}"]`)?.focus()
    } else if (event.key === 'ArrowDown' && !collapsed) {
      event.preventDefault()
      // The strip is a sibling of the row, so the search starts from their common parent.
      const strip = row.current?.parentElement?.querySelector('[data-ribbon-strip]')
      strip?.querySelector<HTMLElement>('button:enabled, select:enabled, input:enabled')?.focus()
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notes where the focus comes from
    <div className={styles.ribbon} data-bar="" data-testid={testid} onFocus={rememberBeforeBar}>
      <div ref={row} className={styles.row}>
        {fold.foldMenus && menuBar && (
          <IconButton
            icon="menu"
            label="Menus"
            aria-haspopup="menu"
            aria-expanded={menusShown}
            data-ribbon-menus=""
            data-testid={`${testid}-menus`}
            onMouseDown={keepFocus}
            onClick={() => setMenusShown(!menusShown)}
          />
        )}
        {menuBar && (
          // Folded menus stay in the page, so that their keys go on working and their width is known.
          <div
            ref={menus}
            data-ribbon-menus=""
            className={join(styles.menus, fold.foldMenus && styles.foldedMenus, fold.foldMenus && menusShown && styles.menusShown)}
          >
            {menuBar}
          </div>
        )}
        {menuBar && <span className={styles.divider} />}
        <div role="tablist" aria-label="Ribbon tabs" className={styles.tabs}>
          {shown.map((tab) => (
            <button
              key={tab.id}
              type="button"
              role="tab"
              aria-selected={tab === active}
              tabIndex={tab === active ? 0 : -1}
              data-tab={tab.id}
              data-contextual={tab.contextual ? 'true' : undefined}
              data-testid={`${testid}-tab-${tab.id}`}
              className={styles.tab}
              onMouseDown={keepFocus}
              onClick={(event) => {
                // A double click sends clicks with detail 1 and then 2, and the first already
                // selects the tab. Recording only at detail 1 (or 0 from the keyboard) keeps the
                // earlier state: double-clicking an inactive tab just selects it, while
                // double-clicking the active one toggles the strip.
                if (event.detail <= 1) wasActive.current = tab === active
                select(tab.id)
              }}
              onDoubleClick={() => wasActive.current && onCollapsedChange(!collapsed)}
              onKeyDown={onTabKey}
            >
              {tab.label}
            </button>
          ))}
        </div>
        {!!folded.length && <RibbonMore tabs={folded} onSelect={select} testid={testid} />}
        <IconButton
          icon={collapsed ? 'expand_more' : 'expand_less'}
          label={collapsed ? 'Show the ribbon' : 'Hide the ribbon'}
          small
          aria-expanded={!collapsed}
          className={styles.collapse}
          data-testid={`${testid}-collapse`}
          onMouseDown={keepFocus}
          onClick={() => onCollapsedChange(!collapsed)}
        />
        <div ref={copy} className={styles.copy} aria-hidden="true">
          {visible.map((tab) => (
            <span key={tab.id} data-tab={tab.id} data-contextual={tab.contextual ? 'true' : undefined} className={styles.tab}>
              {tab.label}
            </span>
          ))}
        </div>
      </div>
      {!collapsed && active && (
        <RibbonReadOnly value={readOnly}>
          <RibbonStrip
            key={active.id}
            label={active.label}
            testid={`${testid}-panel`}
            start={props.pinnedStart}
            end={props.rightSlot}
            watch={ctx}
          >
            {active.render(ctx)}
          </RibbonStrip>
        </RibbonReadOnly>
      )}
    </div>
  )
}
