// The frame of the studio: bar, rail, floating panels, the stage, and the status bar below it.
import { memo, type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import {
  EditorPanels,
  OfficeMenuBar,
  OfficeShellLayout,
  RibbonBar,
  type RibbonTab,
  SidePaneTabs,
  ToolRail,
  useOfficeChromePrefs,
} from '../../editorKit/index.ts'
import type { SidePaneContent } from '../../lib/documents/panes.ts'
import { tabStops } from '../../lib/kit/tabStops.ts'
import { FillStrokeChip } from '../controls/PaintControl.tsx'
import type { DrawEditor } from '../core/editor.ts'
import { type DrawRibbonGroup, type DrawRibbonTab, drawPanels, ribbonGroups } from '../core/registry.ts'
import { onKeyMapChange } from '../keys/keyMap.ts'
import { drawMenus } from '../menus/menus.ts'
import { wantedTab } from '../tools/pathTab.ts'
import { drawToolById } from '../tools/registry.ts'
import { DrawCommandButton, useDraw } from './controls.tsx'
import { AROUND } from './cycleFocus.ts'
import { DrawStatusBar } from './DrawStatusBar.tsx'
import { drawRailItems, type RailHand, togglePanel } from './railItems.ts'
import styles from './shell.module.css'
import { IsolationBar, ReadOnlyBanner } from './strips.tsx'

const FIRST_PICKS = { direct: 'direct' }
const TAB_LABELS: readonly (readonly [DrawRibbonTab, string])[] = [
  ['home', 'Home'],
  ['path', 'Path'],
  ['arrange', 'Arrange'],
  ['transform', 'Transform'],
  ['artboard', 'Artboard'],
]
const TABS: readonly RibbonTab<DrawEditor>[] = TAB_LABELS.map(([id, label]) => ({
  id,
  label,
  visible: () => ribbonGroups(id).length > 0,
  render: (editor) => ribbonGroups(id).map((group) => <Group key={group.id} editor={editor} group={group} />),
}))
/** Each group is a component of its own, and follows only what it reads. */
const Group = memo(function Group({ editor, group }: { editor: DrawEditor; group: DrawRibbonGroup }) {
  const isPainting = useDraw(editor, (state) => !!drawToolById(state.tool)?.paint)
  return group.tab !== 'home' || isPainting === !!group.whilePainting ? group.render(editor) : null
})

interface DrawShellProps {
  editor: DrawEditor
  rootRef: RefObject<HTMLDivElement | null>
  panes: readonly SidePaneContent[]
  onDesk: boolean
  children: ReactNode
}

export function DrawShell({ editor, rootRef, panes, onDesk, children }: DrawShellProps) {
  const prefs = useOfficeChromePrefs('draw', FIRST_PICKS)
  const compat = useDraw(editor, (state) => state.compat)
  const pane = useDraw(editor, (state) => state.pane)
  const all = useMemo(() => {
    const own = drawPanels().filter(({ sidePane }) => sidePane)
    return [...own.map(({ Body, icon, id, title }) => ({ id, title, icon, render: () => <Body editor={editor} /> })), ...panes]
  }, [editor, panes])
  return (
    <div ref={rootRef} className={styles.root}>
      <OfficeShellLayout
        bar={<DrawBar editor={editor} prefs={prefs} />}
        rail={
          <DrawRail
            editor={editor}
            lastUsed={prefs.lastUsed}
            onFlyoutPick={prefs.onFlyoutPick}
            chip={prefs.tab !== 'home' && <PaintsChip editor={editor} prefs={prefs} />}
          />
        }
        panels={<DrawPanels editor={editor} />}
        rightPane={
          all.length > 0 && <SidePaneTabs panes={all} activeId={pane} onChange={(next) => editor.set({ pane: next })} testid="draw-pane" />
        }
        bottom={<DrawStatusBar editor={editor} onDesk={onDesk} />}
        testid="draw-shell"
      >
        {compat.readOnly && <ReadOnlyBanner compat={compat} />}
        <div className={styles.stage}>
          {children}
          <IsolationBar editor={editor} />
        </div>
      </OfficeShellLayout>
    </div>
  )
}

const DrawBar = memo(function DrawBar({ editor, prefs }: { editor: DrawEditor; prefs: ReturnType<typeof useOfficeChromePrefs> }) {
  const { collapsed, setCollapsed, setTab, tab } = prefs
  const readOnly = useDraw(editor, (state) => state.readOnly)
  const menus = useMemo(() => drawMenus(editor), [editor])
  const wanted = useDraw(editor, wantedTab)
  useEffect(() => {
    if (!wanted) return
    setTab(wanted.tab)
    setCollapsed(false)
  }, [wanted, setTab, setCollapsed])
  return (
    <RibbonBar
      tabs={TABS}
      ctx={editor}
      activeTab={tab}
      onTabChange={setTab}
      collapsed={collapsed}
      onCollapsedChange={setCollapsed}
      readOnly={readOnly}
      menuBar={<OfficeMenuBar menus={menus} testid="draw-studio-menubar" itemTestid="draw-menu" />}
      pinnedStart={
        <>
          <DrawCommandButton editor={editor} id="edit.undo" label="Undo" />
          <DrawCommandButton editor={editor} id="edit.redo" label="Redo" />
        </>
      }
      testid="draw-ribbon"
    />
  )
})

/** Only while another tab than that of the paints is open. */
function PaintsChip({ editor, prefs }: { editor: DrawEditor; prefs: ReturnType<typeof useOfficeChromePrefs> }) {
  const open = () => {
    prefs.setTab('home')
    prefs.setCollapsed(false)
  }
  return <FillStrokeChip editor={editor} onOpen={open} />
}

interface DrawRailProps {
  editor: DrawEditor
  chip: ReactNode
  lastUsed: Readonly<Record<string, string>>
  onFlyoutPick: (flyout: string, id: string) => void
}
function DrawRail({ editor, chip, lastUsed, onFlyoutPick }: DrawRailProps) {
  const isAltHeld = useRef(false)
  const pick = useRef(onFlyoutPick)
  pick.current = onFlyoutPick
  const [hand] = useState<RailHand>(() => ({
    isAltHeld: () => isAltHeld.current,
    onFlyoutPick: (flyout, id) => pick.current(flyout, id),
  }))
  const [items, setItems] = useState(() => drawRailItems(hand))
  // Their tooltips name the keys.
  useEffect(() => onKeyMapChange(() => setItems(drawRailItems(hand))), [hand])
  useEffect(() => {
    const note = ({ altKey }: MouseEvent) => {
      isAltHeld.current = altKey
    }
    addEventListener('click', note, true)
    return () => removeEventListener('click', note, true)
  }, [])
  const tool = useDraw(editor, (state) => state.tool)
  const panels = useDraw(editor, (state) => state.openPanels)
  const pane = useDraw(editor, (state) => state.pane)
  const readOnly = useDraw(editor, (state) => state.readOnly)
  const open = useMemo(() => (pane ? [...panels, pane] : panels), [panels, pane])
  return (
    <ToolRail
      items={items}
      ctx={editor}
      activeId={tool}
      openPanels={open}
      lastUsed={lastUsed}
      onFlyoutPick={onFlyoutPick}
      readOnly={readOnly}
      abovePinned={chip}
      testid="draw-rail"
      ariaLabel="Drawing tools"
    />
  )
}

function DrawPanels({ editor }: { editor: DrawEditor }) {
  const open = useDraw(editor, (state) => state.openPanels)
  const known = useRef(open)
  useEffect(() => {
    const opened = open.find((id) => !known.current.includes(id))
    known.current = open
    // Pressing a button leaves the focus in the drawing: it is here only for whoever opens the panel by key.
    if (!opened || !document.activeElement?.closest(AROUND)) return
    const body = document.querySelector(`[data-testid=draw-panel-${opened}] > :last-child`)
    if (body) tabStops(body)[0]?.focus()
  }, [open])
  const panels = open.flatMap((id) => {
    const panel = drawPanels().find((one) => one.id === id)
    if (!panel) return []
    const { Body, icon, title, width = 244 } = panel
    return [{ id, title, icon, width, pinnable: true, body: <Body editor={editor} /> }]
  })
  const close = (id: string) => editor.get().openPanels.includes(id) && togglePanel(editor, id)
  return <EditorPanels app="draw" panels={panels} onClose={close} returnFocus={() => editor.ui.focus()} />
}
