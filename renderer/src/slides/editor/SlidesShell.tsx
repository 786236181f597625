// The frame of the slides editor: bar, rail, the list of slides, the slide itself with its notes, and panels.
import { memo, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import {
  FloatingPanel,
  OfficeShellLayout,
  RibbonBar,
  type RibbonTab,
  SidePaneTabs,
  ToolRail,
  useOfficeChromePrefs,
} from '../../editorKit/index.ts'
import { ArrangeTab, CellsPanel, ChartTab, ImageTab, LineTab, ShapeTab, TableTab, TextControls } from '../../elements/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { SidePaneContent } from '../../lib/documents/panes.ts'
import { IdeasPane } from '../ai/IdeasPane.tsx'
import { createSlideIdeas } from '../ai/slideIdeas.ts'
import type { SlidesContext } from './context.ts'
import { CommandControl } from './controls.tsx'
import { LayoutsPanel } from './panels.tsx'
import { SLIDE_RAIL_ITEMS } from './railItems.ts'
import { SlideList } from './SlideList.tsx'
import { SlidesMenuBar } from './SlidesMenuBar.tsx'
import { singleOf, useSlides, useSlidesSession } from './session.ts'
import { AnimationTab, SlideTab } from './slideTab.tsx'

type Tab = RibbonTab<SlidesContext>
const onlyFor = (type: string, label: string, render: Tab['render']): Tab => ({
  id: type,
  label,
  contextual: true,
  visible: ({ session }) => session.single?.type === type,
  render,
})
const TABS: readonly Tab[] = [
  { id: 'home', label: 'Home', render: () => <TextControls /> },
  { id: 'layout', label: 'Layout', render: (context) => <SlideTab context={context} /> },
  { id: 'arrange', label: 'Arrange', render: () => <ArrangeTab /> },
  { id: 'animation', label: 'Animation', render: (context) => <AnimationTab context={context} /> },
  onlyFor('shape', 'Shape', () => <ShapeTab />),
  onlyFor('line', 'Line', () => <LineTab />),
  onlyFor('image', 'Image', () => <ImageTab />),
  onlyFor('table', 'Table', () => <TableTab />),
  onlyFor('chart', 'Chart', () => <ChartTab />),
]
const FIRST_PICKS = { shapes: 'rect' }

interface SlidesShellProps {
  context: SlidesContext
  documentOps: DocumentActions | undefined
  panes: readonly SidePaneContent[]
  bottom: ReactNode
  children: ReactNode
}

export function SlidesShell({ context, documentOps, panes, bottom, children }: SlidesShellProps) {
  const prefs = useOfficeChromePrefs('slides', FIRST_PICKS)
  const { session } = context
  const pane = useSlides((state) => state.pane)
  const [ideas] = useState(() => createSlideIdeas(session))
  const all = useMemo(
    () => [{ id: 'ai', title: 'OmbrixAssist', icon: 'auto_awesome', render: () => <IdeasPane ideas={ideas} /> }, ...panes],
    [panes, ideas],
  )
  return (
    <OfficeShellLayout
      bar={<Bar context={context} documentOps={documentOps} prefs={prefs} />}
      rail={<Rail context={context} prefs={prefs} />}
      leftAside={<SlideList commands={context.commands} />}
      asideLabel="slides"
      panels={<Panels />}
      rightPane={
        <SidePaneTabs panes={all} activeId={pane} onChange={(next) => session.store.setState({ pane: next })} testid="slides-pane" />
      }
      bottom={bottom}
      testid="slides-shell"
    >
      {children}
    </OfficeShellLayout>
  )
}

type Prefs = ReturnType<typeof useOfficeChromePrefs>

const Bar = memo(function Bar({ context, documentOps, prefs }: Pick<SlidesShellProps, 'context' | 'documentOps'> & { prefs: Prefs }) {
  const { tab, setTab, collapsed, setCollapsed } = prefs
  // The tabs of an element come and go with it; a new picture or table shows what can be done with it.
  const type = useSlides((state) => singleOf(state)?.type)
  // Whoever animates or arranges one thing after another stays there.
  const stays = useRef(false)
  stays.current = tab === 'animation' || tab === 'arrange'
  useEffect(() => {
    if (stays.current) return
    if (type && type !== 'text' && type !== 'widget') setTab(type)
    else if (type === 'text') setTab('home')
  }, [type, setTab])
  return (
    <RibbonBar
      tabs={TABS}
      ctx={context}
      activeTab={tab}
      onTabChange={setTab}
      collapsed={collapsed}
      onCollapsedChange={setCollapsed}
      readOnly={context.readOnly}
      menuBar={<SlidesMenuBar commands={context.commands} doc={documentOps} />}
      pinnedStart={
        <>
          <CommandControl id="undo" context={context} />
          <CommandControl id="redo" context={context} />
        </>
      }
      rightSlot={<CommandControl id="present" context={context} showLabel />}
      testid="slides-ribbon"
    />
  )
})

function Rail({ context, prefs }: { context: SlidesContext; prefs: Prefs }) {
  const panels = useSlides((state) => state.panels)
  const pane = useSlides((state) => state.pane)
  const open = useMemo(() => (pane ? [...panels, pane] : panels), [panels, pane])
  const tool = useSlides((state) => state.tool)
  return (
    <ToolRail
      items={SLIDE_RAIL_ITEMS}
      ctx={context}
      openPanels={open}
      activeId={tool}
      lastUsed={prefs.lastUsed}
      onFlyoutPick={prefs.onFlyoutPick}
      readOnly={context.readOnly}
      testid="slides-rail"
      ariaLabel="Slide tools"
    />
  )
}

const PANELS = [
  { id: 'layouts', title: 'Layouts and themes', icon: 'view_quilt', width: 300, Body: LayoutsPanel },
  { id: 'cells', title: 'Edit cells', icon: 'grid_on', width: 420, Body: CellsPanel },
]

function Panels() {
  const session = useSlidesSession()
  const open = useSlides((state) => state.panels)
  return PANELS.filter(({ id }) => open.includes(id)).map(({ Body, ...panel }) => (
    <FloatingPanel
      key={panel.id}
      {...panel}
      open
      onClose={() => session.state.panels.includes(panel.id) && session.togglePanel(panel.id)}
      returnFocus={() => session.focus()}
      testid={`slides-panel-${panel.id}`}
    >
      <Body />
    </FloatingPanel>
  ))
}
