// The frame of the sheet editor: bar, rail, floating panels, the cells, and the tabs below them.
import { createContext, lazy, memo, type ReactNode, Suspense, useContext, useMemo, useState } from 'react'
import {
  BarButton,
  EditorPanels,
  OfficeShellLayout,
  RibbonBar,
  type RibbonTab,
  SidePaneTabs,
  ToolRail,
  useOfficeChromePrefs,
} from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { SidePaneContent } from '../../lib/documents/panes.ts'
import { createSheetInsights } from '../ai/insights.ts'
import type { SheetContext } from './context.ts'
import { sheetPanels } from './parts.ts'
import { buildSheetRailItems } from './railItems.ts'
import { SheetCommand, SheetFormatBar } from './SheetFormatBar.tsx'
import { SheetMenuBar } from './SheetMenuBar.tsx'
import { useSheet } from './session.ts'

// The cards of the assistant come with it, and most sheets are filled without.
const SheetAssistantPanel = lazy(() => import('../ai/SheetAssistantPanel.tsx'))

const Context = createContext<SheetContext | null>(null)
export function useSheetContext(): SheetContext {
  const context = useContext(Context)
  if (!context) throw new Error('This stands outside a sheet editor.')
  return context
}

const strip = (context: SheetContext, ...ids: string[]) => ids.map((id) => <SheetCommand key={id} id={id} context={context} showLabel />)
const LINES = ['row-above', 'row-below', 'col-left', 'col-right', 'delete-row', 'delete-col']
const RULES = ['filter', 'cond-format', 'validation', 'named-ranges', 'query', 'macros']
const TABS: readonly RibbonTab<SheetContext>[] = [
  { id: 'home', label: 'Home', render: (context) => <SheetFormatBar {...context} /> },
  { id: 'insert', label: 'Insert', render: (context) => strip(context, ...LINES, 'pivot', 'sparkline', 'lookup', 'ai-formula') },
  { id: 'data', label: 'Data', render: (context) => strip(context, 'sort-asc', 'sort-desc', ...RULES, 'ai-fill') },
]

const FIRST_PICKS = { chart: 'chart-bar' }

interface SheetShellProps {
  context: SheetContext
  documentOps: DocumentActions | undefined
  panes: readonly SidePaneContent[]
  bottom: ReactNode
  children: ReactNode
}

export function SheetShell({ context, documentOps, panes, bottom, children }: SheetShellProps) {
  const prefs = useOfficeChromePrefs('sheet', FIRST_PICKS)
  const [pane, setPane] = useState<string | null>(null)
  const [insights] = useState(() => createSheetInsights(context.session))
  const { commands } = context
  const all = useMemo<readonly SidePaneContent[]>(
    () => [
      {
        id: 'ai',
        title: 'OmbrixAssist',
        icon: 'auto_awesome',
        render: () => (
          <Suspense>
            <SheetAssistantPanel insights={insights} commands={commands} />
          </Suspense>
        ),
      },
      ...panes,
    ],
    [panes, insights, commands],
  )
  return (
    <Context value={context}>
      <OfficeShellLayout
        bar={<SheetBar context={context} documentOps={documentOps} prefs={prefs} isAsking={pane === 'ai'} onPane={setPane} />}
        rail={<SheetRail context={context} lastUsed={prefs.lastUsed} onFlyoutPick={prefs.onFlyoutPick} />}
        panels={<SheetPanels />}
        rightPane={<SidePaneTabs panes={all} activeId={pane} onChange={setPane} testid="sheet-pane" />}
        bottom={bottom}
        testid="sheet-shell"
      >
        {children}
      </OfficeShellLayout>
    </Context>
  )
}

interface SheetBarProps {
  context: SheetContext
  documentOps: DocumentActions | undefined
  prefs: ReturnType<typeof useOfficeChromePrefs>
  /** The assistant is open beside the cells. */
  isAsking: boolean
  onPane: (id: string | null) => void
}

const SheetBar = memo(function SheetBar({ context, documentOps, prefs, isAsking, onPane }: SheetBarProps) {
  const { tab, setTab, collapsed, setCollapsed } = prefs
  return (
    <RibbonBar
      tabs={TABS}
      ctx={context}
      activeTab={tab}
      onTabChange={setTab}
      collapsed={collapsed}
      onCollapsedChange={setCollapsed}
      readOnly={context.readOnly}
      menuBar={<SheetMenuBar commands={context.commands} doc={documentOps} />}
      pinnedStart={
        <>
          <SheetCommand id="undo" context={context} />
          <SheetCommand id="redo" context={context} />
        </>
      }
      rightSlot={
        <BarButton
          icon="auto_awesome"
          label={isAsking ? 'Hide OmbrixAssist' : 'Show OmbrixAssist'}
          readOnlySafe
          testid="sheet-bar-assist"
          onClick={() => onPane(isAsking ? null : 'ai')}
        />
      }
      testid="sheet-ribbon"
    />
  )
})

interface SheetRailProps {
  context: SheetContext
  lastUsed: Readonly<Record<string, string>>
  onFlyoutPick: (flyout: string, id: string) => void
}

function SheetRail({ context, lastUsed, onFlyoutPick }: SheetRailProps) {
  const items = useMemo(() => buildSheetRailItems(sheetPanels()), [])
  const panels = useSheet((state) => state.panels)
  // The toggle of the filter follows the open tab.
  useSheet(() => context.actions.filterActive)
  return (
    <ToolRail
      items={items}
      ctx={context}
      openPanels={panels}
      lastUsed={lastUsed}
      onFlyoutPick={onFlyoutPick}
      readOnly={context.readOnly}
      testid="sheet-rail"
      ariaLabel="Sheet tools"
    />
  )
}

function SheetPanels() {
  const { session, togglePanel } = useSheetContext()
  const open = useSheet((state) => state.panels)
  const known = useMemo(sheetPanels, [])
  const close = (id: string) => void (session.state.panels.includes(id) && togglePanel(id))
  const panels = open.flatMap((id) => {
    const panel = known.find((one) => one.id === id)
    if (!panel) return []
    const { title, icon, width, pinnable, Body } = panel
    return { id, title, icon, ...(width && { width }), ...(pinnable && { pinnable }), body: <Body onClose={() => close(id)} /> }
  })
  return <EditorPanels app="sheet" panels={panels} onClose={close} returnFocus={() => session.focus()} />
}
