// The frame of the slides editor: bar, rail, the list of slides, the slide itself with its notes, and panels.
import { memo, type ReactNode, useMemo, useState } from 'react'
import {
  EditorPanels,
  OfficeShellLayout,
  RibbonBar,
  type RibbonTab,
  SidePaneTabs,
  ToolRail,
  useOfficeChromePrefs,
} from '../../editorKit/index.ts'
import { ArrangeTab, CellsPanel, TextControls, typeTabs, useElementTab } from '../../elements/index.ts'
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
import { useSlides, useSlidesSession } from './session.ts'
import { AnimationTab, SlideTab } from './slideTab.tsx'

const TABS: readonly RibbonTab<SlidesContext>[] = [
  { id: 'home', label: 'Home', render: () => <TextControls /> },
  { id: 'layout', label: 'Layout', render: (context) => <SlideTab context={context} /> },
  { id: 'arrange', label: 'Arrange', render: () => <ArrangeTab /> },
  { id: 'animation', label: 'Animation', render: (context) => <AnimationTab context={context} /> },
  ...typeTabs<SlidesContext>(),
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
  useElementTab({ tab, setTab, staysOn: ['animation', 'arrange'] })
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
  { id: 'layouts', title: 'Layouts and themes', icon: 'view_quilt', width: 300, body: <LayoutsPanel /> },
  { id: 'cells', title: 'Edit cells', icon: 'grid_on', width: 420, body: <CellsPanel /> },
]

function Panels() {
  const session = useSlidesSession()
  const open = useSlides((state) => state.panels)
  return (
    <EditorPanels
      app="slides"
      panels={PANELS.filter(({ id }) => open.includes(id))}
      onClose={(id) => void (session.state.panels.includes(id) && session.togglePanel(id))}
      returnFocus={() => session.focus()}
    />
  )
}
