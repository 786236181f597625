// The frame of the diagram editor: bar, rail, floating panels, the canvas, and the pages below it.
import { memo, type ReactNode, useMemo, useState } from 'react'
import { FloatingPanel, OfficeShellLayout, RibbonBar, SidePaneTabs, ToolRail, useOfficeChromePrefs } from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { SidePaneContent } from '../../lib/documents/panes.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { DiagramAiPanel } from '../dialogs/DiagramAiPanel.tsx'
import { DIAGRAM_PANELS } from '../panels/index.ts'
import { CommandButton } from '../ribbon/controls.tsx'
import { DIAGRAM_TABS } from '../ribbon/tabs.tsx'
import type { DiagramContext } from './context.ts'
import { DiagramMenuBar } from './DiagramMenuBar.tsx'
import { DiagramPagesBar } from './DiagramPagesBar.tsx'
import { buildDiagramRailItems } from './railItems.ts'
import { useDiagram, useDiagramAtRest } from './session.ts'

const FIRST_PICKS = { shapes: 'shape:process' }
const PINNED = 'ombrix.diagram.pinnedPanels'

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
          <CommandButton id="undo" context={context} />
          <CommandButton id="redo" context={context} />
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

const readPinned = (): readonly string[] => {
  const stored = readStored(PINNED)
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
}

function DiagramPanels({ context }: { context: DiagramContext }) {
  const { session } = context
  const open = useDiagram((state) => state.panels)
  const [pinned, setPinned] = useState(readPinned)
  const pin = (id: string, on: boolean) => {
    const next = on ? [...pinned.filter((one) => one !== id), id] : pinned.filter((one) => one !== id)
    setPinned(next)
    writeStored(PINNED, next)
  }
  return open.map((id) => {
    const panel = DIAGRAM_PANELS.find((one) => one.id === id)
    if (!panel) return null
    const { title, icon, width, Body } = panel
    return (
      <FloatingPanel
        key={id}
        {...{ id, title, icon }}
        {...(width && { width })}
        pinnable
        open
        pinned={pinned.includes(id)}
        onPinnedChange={(on) => pin(id, on)}
        onClose={() => session.state.panels.includes(id) && session.togglePanel(id)}
        returnFocus={() => session.focus()}
        // What it adds lands on the canvas, so the canvas does not close it.
        ignoreOutside={() => (id === 'library' && session.camera.element ? [session.camera.element] : [])}
        testid={`diagram-panel-${id}`}
      >
        <Body context={context} />
      </FloatingPanel>
    )
  })
}
