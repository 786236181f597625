// The frame of the diagram editor: bar, rail, floating panels, the canvas, and the pages below it.
import { memo, type ReactNode, useMemo } from 'react'
import { EditorPanels, OfficeShellLayout, RibbonBar, SidePaneTabs, ToolRail, useOfficeChromePrefs } from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { SidePaneContent } from '../../lib/documents/panes.ts'
import { DiagramAiPanel } from '../dialogs/DiagramAiPanel.tsx'
import { DIAGRAM_PANELS } from '../panels/index.ts'
import { DiagramCommand } from '../ribbon/controls.tsx'
import { DIAGRAM_TABS } from '../ribbon/tabs.tsx'
import type { DiagramContext } from './context.ts'
import { DiagramMenuBar } from './DiagramMenuBar.tsx'
import { DiagramPagesBar } from './DiagramPagesBar.tsx'
import { buildDiagramRailItems } from './railItems.ts'
import { useDiagram, useDiagramAtRest } from './session.ts'

const FIRST_PICKS = { shapes: 'shape:process' }

interface DiagramShellProps {
  context: DiagramContext
  documentOps: DocumentActions | undefined
  title: () => string
  panes: readonly SidePaneContent[]
  children: ReactNode
}

export function DiagramShell({ context, documentOps, title, panes, children }: DiagramShellProps) {
  const prefs = useOfficeChromePrefs('diagram', FIRST_PICKS)
  const { session } = context
  const pane = useDiagram((state) => state.pane)
  const all = useMemo(
    () => [{ id: 'ai', title: 'AI diagram', icon: 'auto_awesome', render: () => <DiagramAiPanel context={context} /> }, ...panes],
    [panes, context],
  )
  return (
    <OfficeShellLayout
      bar={<DiagramBar context={context} documentOps={documentOps} title={title} prefs={prefs} />}
      rail={<DiagramRail context={context} lastUsed={prefs.lastUsed} onFlyoutPick={prefs.onFlyoutPick} />}
      panels={<DiagramPanels context={context} />}
      rightPane={
        <SidePaneTabs panes={all} activeId={pane} onChange={(next) => session.store.setState({ pane: next })} testid="diagram-pane" />
      }
      bottom={<DiagramPagesBar context={context} />}
      testid="diagram-shell"
    >
      {children}
    </OfficeShellLayout>
  )
}

interface DiagramBarProps {
  context: DiagramContext
  documentOps: DocumentActions | undefined
  title: () => string
  prefs: ReturnType<typeof useOfficeChromePrefs>
}

const DiagramBar = memo(function DiagramBar({ context, documentOps, title, prefs }: DiagramBarProps) {
  const { tab, setTab, collapsed, setCollapsed } = prefs
  const hasShapes = useDiagramAtRest((state) => state.selection.nodes.size > 0)
  const hasLines = useDiagramAtRest((state) => state.selection.edges.size > 0)
  const ribbon = useMemo(() => ({ ...context, hasShapes, hasLines }), [context, hasShapes, hasLines])
  return (
    <RibbonBar
      tabs={DIAGRAM_TABS}
      ctx={ribbon}
      activeTab={tab}
      onTabChange={setTab}
      collapsed={collapsed}
      onCollapsedChange={setCollapsed}
      readOnly={context.readOnly}
      menuBar={
        <DiagramMenuBar
          context={context}
          doc={documentOps}
          title={title}
          ribbon={{ shown: !collapsed, toggle: () => setCollapsed(!collapsed) }}
        />
      }
      pinnedStart={
        <>
          <DiagramCommand id="undo" context={context} />
          <DiagramCommand id="redo" context={context} />
        </>
      }
      testid="diagram-ribbon"
    />
  )
})

interface DiagramRailProps {
  context: DiagramContext
  lastUsed: Readonly<Record<string, string>>
  onFlyoutPick: (flyout: string, id: string) => void
}

function DiagramRail({ context, lastUsed, onFlyoutPick }: DiagramRailProps) {
  const items = useMemo(buildDiagramRailItems, [])
  const panels = useDiagram((state) => state.panels)
  const pane = useDiagram((state) => state.pane)
  const open = useMemo(() => (pane ? [...panels, pane] : panels), [panels, pane])
  const tool = useDiagram((state) => state.tool)
  return (
    <ToolRail
      items={items}
      ctx={context}
      activeId={tool}
      openPanels={open}
      lastUsed={lastUsed}
      onFlyoutPick={onFlyoutPick}
      readOnly={context.readOnly}
      testid="diagram-rail"
      ariaLabel="Diagram tools"
    />
  )
}

function DiagramPanels({ context }: { context: DiagramContext }) {
  const { session } = context
  const open = useDiagram((state) => state.panels)
  const panels = open.flatMap((id) => {
    const panel = DIAGRAM_PANELS.find((one) => one.id === id)
    if (!panel) return []
    const { title, icon, width, Body } = panel
    // What the library adds lands on the canvas, so the canvas does not close it.
    const ignoreOutside = () => (id === 'library' && session.camera.element ? [session.camera.element] : [])
    return { id, title, icon, ...(width && { width }), pinnable: true, ignoreOutside, body: <Body context={context} /> }
  })
  const close = (id: string) => void (session.state.panels.includes(id) && session.togglePanel(id))
  return <EditorPanels app="diagram" panels={panels} onClose={close} returnFocus={() => session.focus()} />
}
