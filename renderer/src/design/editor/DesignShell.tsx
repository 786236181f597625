// The frame of the design editor: bar, rail, floating panels, the page, and all pages below it.
import { memo, type ReactNode, useMemo } from 'react'
import { EditorPanels, OfficeShellLayout, RibbonBar, SidePaneTabs, ToolRail, useOfficeChromePrefs } from '../../editorKit/index.ts'
import { CellsPanel, useElementTab } from '../../elements/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { SidePaneContent } from '../../lib/documents/panes.ts'
import { LayoutPanel } from '../panels/LayoutPanel.tsx'
import { StylesPanel } from '../panels/StylesPanel.tsx'
import { SwatchesPanel } from '../panels/SwatchesPanel.tsx'
import { StoryPane } from '../story/StoryPane.tsx'
import { type DesignPanel, designAdditions } from './additions.ts'
import type { DesignContext } from './context.ts'
import { CommandControl } from './controls.tsx'
import { DesignMenuBar } from './DesignMenuBar.tsx'
import { PageRail } from './PageRail.tsx'
import { designRailItems } from './railItems.ts'
import { storyAtHand, useDesign, useDesignSession } from './session.ts'
import { DESIGN_TABS } from './tabs.tsx'

const FIRST_PICKS = { shapes: 'rect' }

interface DesignShellProps {
  context: DesignContext
  documentOps: DocumentActions | undefined
  panes: readonly SidePaneContent[]
  onDesk: boolean
  children: ReactNode
}

export function DesignShell({ context, documentOps, panes, onDesk, children }: DesignShellProps) {
  const prefs = useOfficeChromePrefs('design', FIRST_PICKS)
  const { session } = context
  const pane = useDesign((state) => state.pane)
  const all = useMemo(
    () => [
      { id: 'story', title: 'Story', icon: 'edit_note', render: () => <StoryPane /> },
      ...designAdditions().flatMap(({ panes: more = [] }) =>
        more.map(({ id, title, icon, Body }) => ({ id, title, icon, render: () => <Body /> })),
      ),
      ...panes,
    ],
    [panes],
  )
  return (
    <OfficeShellLayout
      bar={<Bar context={context} documentOps={documentOps} prefs={prefs} />}
      rail={<Rail context={context} prefs={prefs} />}
      panels={<Panels />}
      rightPane={<SidePaneTabs panes={all} activeId={pane} onChange={(next) => session.showPane(next)} testid="design-pane" />}
      bottom={<PageRail context={context} onDesk={onDesk} />}
      testid="design-shell"
    >
      {children}
    </OfficeShellLayout>
  )
}

type Prefs = ReturnType<typeof useOfficeChromePrefs>

const Bar = memo(function Bar({ context, documentOps, prefs }: Pick<DesignShellProps, 'context' | 'documentOps'> & { prefs: Prefs }) {
  const { tab, setTab, collapsed, setCollapsed } = prefs
  const inStory = useDesign((state) => storyAtHand(state) !== undefined)
  useElementTab({ tab, setTab, staysOn: ['arrange'], hasWords: inStory })
  return (
    <RibbonBar
      tabs={DESIGN_TABS}
      ctx={context}
      activeTab={tab}
      onTabChange={setTab}
      collapsed={collapsed}
      onCollapsedChange={setCollapsed}
      readOnly={context.readOnly}
      menuBar={<DesignMenuBar context={context} doc={documentOps} />}
      pinnedStart={
        <>
          <CommandControl id="undo" context={context} />
          <CommandControl id="redo" context={context} />
        </>
      }
      testid="design-ribbon"
    />
  )
})

function Rail({ context, prefs }: { context: DesignContext; prefs: Prefs }) {
  const items = useMemo(designRailItems, [])
  const panels = useDesign((state) => state.panels)
  const pane = useDesign((state) => state.pane)
  const open = useMemo(() => [...panels.map((id) => `panel-${id}`), ...(pane ? [pane] : [])], [panels, pane])
  const tool = useDesign((state) => state.tool)
  return (
    <ToolRail
      items={items}
      ctx={context}
      openPanels={open}
      activeId={tool}
      lastUsed={prefs.lastUsed}
      onFlyoutPick={prefs.onFlyoutPick}
      readOnly={context.readOnly}
      testid="design-rail"
      ariaLabel="Design tools"
    />
  )
}

const OWN_PANELS: readonly DesignPanel[] = [
  { id: 'layout', title: 'Page layout', icon: 'dashboard', pinnable: true, Body: LayoutPanel },
  { id: 'styles', title: 'Paragraph styles', icon: 'format_paint', pinnable: true, Body: StylesPanel },
  { id: 'swatches', title: 'Swatches & spot inks', icon: 'invert_colors', pinnable: true, Body: SwatchesPanel },
  { id: 'cells', title: 'Edit cells', icon: 'grid_on', width: 420, Body: CellsPanel },
]

function Panels() {
  const session = useDesignSession()
  const open = useDesign((state) => state.panels)
  const all = [...OWN_PANELS, ...designAdditions().flatMap(({ panels = [] }) => panels)]
  const shown = open.flatMap((id) => {
    const panel = all.find((one) => one.id === id)
    if (!panel) return []
    const { Body, title, icon, width, pinnable = false } = panel
    // What a panel changes is on the page, so pressing the page does not close it.
    return { id, title, icon, pinnable, ...(width && { width }), ignoreOutside: () => [session.stage.current], body: <Body /> }
  })
  return (
    <EditorPanels
      app="design"
      panels={shown}
      onClose={(id) => void (session.state.panels.includes(id) && session.togglePanel(id))}
      returnFocus={() => session.focus()}
    />
  )
}
