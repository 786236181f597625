// The bar of a document: its menus, and the strips of the tabs.
import { memo, useMemo } from 'react'
import { shortcutOf } from '../../../../shared/commands.ts'
import { BarButton, BarToggle, RibbonBar, type RibbonTab, runCommand, SIDE_PANE_ID, useOfficeChromePrefs } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { useFact } from '../facts.ts'
import { commandOf, useDocSession } from '../session.ts'
import { readingTime, useWordCount } from '../words.ts'
import styles from './DocBar.module.css'
import { DocMenuBar } from './DocMenuBar.tsx'
import { FormatStrip } from './FormatStrip.tsx'
import { LayoutStrip, ReviewStrip } from './PageStrip.tsx'
import { TableStrip } from './TableStrip.tsx'

interface DocBarProps {
  documentOps: DocumentActions | undefined
  ruler: boolean
  onRuler: (on: boolean) => void
  pane: string | null
  onPane: (pane: string | null) => void
}

interface Context {
  inTable: boolean
  ruler: boolean
  onRuler: (on: boolean) => void
}

const TABS: readonly RibbonTab<Context>[] = [
  { id: 'home', label: 'Home', render: () => <FormatStrip /> },
  { id: 'layout', label: 'Layout', render: ({ ruler, onRuler }) => <LayoutStrip ruler={ruler} onRuler={onRuler} /> },
  { id: 'review', label: 'Review', render: () => <ReviewStrip /> },
  { id: 'table', label: 'Table', contextual: true, visible: ({ inTable }) => inTable, render: () => <TableStrip /> },
]

export const DocBar = memo(function DocBar({ documentOps, ruler, onRuler, pane, onPane }: DocBarProps) {
  const { commands, readOnly } = useDocSession()
  const { tab, setTab, collapsed, setCollapsed } = useOfficeChromePrefs('doc')
  const inTable = useFact((facts) => facts.inTable) && !readOnly
  const context = useMemo(() => ({ inTable, ruler, onRuler }), [inTable, ruler, onRuler])
  return (
    <RibbonBar
      tabs={TABS}
      ctx={context}
      activeTab={tab}
      onTabChange={setTab}
      collapsed={collapsed}
      onCollapsedChange={setCollapsed}
      readOnly={readOnly}
      menuBar={<DocMenuBar commands={commands} documentOps={documentOps} />}
      pinnedStart={<Steps />}
      rightSlot={
        <>
          <Words />
          <BarButton
            icon="search"
            label="Find & replace"
            shortcut={shortcutOf('find', api.platform)}
            readOnlySafe
            testid="doc-find-button"
            onClick={() => runCommand(commandOf(commands, readOnly ? 'doc-find' : 'doc-find-replace', 'DocBar'))}
          />
          <BarToggle
            icon="dock_to_left"
            label={pane ? 'Hide the side pane' : 'Show the side pane'}
            readOnlySafe
            pressed={!!pane}
            controls={SIDE_PANE_ID}
            testid="doc-side-pane"
            onChange={(on) => onPane(on ? 'comments' : null)}
          />
        </>
      }
      testid="doc-ribbon"
    />
  )
})

function Steps() {
  const { commands } = useDocSession()
  const canUndo = useFact((facts) => facts.canUndo)
  const canRedo = useFact((facts) => facts.canRedo)
  const step = (verb: 'undo' | 'redo', can: boolean) => (
    <BarButton
      icon={verb}
      label={verb === 'undo' ? 'Undo' : 'Redo'}
      shortcut={shortcutOf(verb, api.platform)}
      disabled={!can}
      testid={`doc-bar-${verb}`}
      onClick={() => runCommand(commandOf(commands, `doc-${verb}`, 'DocBar'))}
    />
  )
  return (
    <>
      {step('undo', canUndo)}
      {step('redo', canRedo)}
    </>
  )
}

function Words() {
  const { editor, commands } = useDocSession()
  const count = useWordCount(editor)
  if (count === null) return null
  return (
    <button
      type="button"
      className={styles.words}
      data-tip={readingTime(count)}
      data-testid="doc-words"
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => runCommand(commandOf(commands, 'doc-wordcount', 'DocBar'))}
    >
      {count.toLocaleString()} {count === 1 ? 'word' : 'words'}
    </button>
  )
}
