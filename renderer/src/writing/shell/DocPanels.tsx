// The panels of a document that float over its text.
import type { ReactNode } from 'react'
import { FloatingPanel, runCommand } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { HeaderFooterMenu, MarginsMenu } from '../page/PageMenus.tsx'
import { commandOf, useDocSession } from '../session.ts'
import styles from './DocPanels.module.css'
import { StylesPanel } from './StylesPanel.tsx'

interface DocPanelsProps {
  pinned: readonly string[]
  onPin: (id: string, pinned: boolean) => void
}

export function DocPanels({ pinned, onPin }: DocPanelsProps) {
  const { page, setPage, panels, togglePanel, pageView, editor } = useDocSession()
  const panel = (id: string, title: string, icon: string, content: ReactNode) =>
    panels.includes(id) && (
      <FloatingPanel
        id={id}
        title={title}
        icon={icon}
        open
        pinnable
        pinned={pinned.includes(id)}
        onPinnedChange={(on) => onPin(id, on)}
        onClose={() => {
          if (pinned.includes(id)) onPin(id, false)
          togglePanel(id)
        }}
        returnFocus={() => editor.commands.focus()}
        testid={`doc-panel-${id}`}
      >
        {content}
      </FloatingPanel>
    )
  return (
    <>
      {panel('styles', 'Styles', 'text_fields', <StylesPanel />)}
      {pageView &&
        panel(
          'headerfooter',
          'Header and footer',
          'toolbar',
          <HeaderFooterMenu takesFocus={!pinned.includes('headerfooter')} header={page.header} footer={page.footer} onChange={setPage} />,
        )}
      {pageView && panel('margins', 'Margins', 'margin', <MarginsMenu margin={page.margin} onPick={(margin) => setPage({ margin })} />)}
      {panel('office', 'Office files', 'file_export', <OfficeFiles onRun={() => pinned.includes('office') || togglePanel('office')} />)}
    </>
  )
}

/** What it brings or sends would lie behind the panel. */
function OfficeFiles({ onRun }: { onRun: () => void }) {
  const { commands, readOnly } = useDocSession()
  const button = (id: string) => {
    const command = commandOf(commands, `doc-${id}`, 'OfficeFiles')
    return (
      <Button
        key={id}
        icon={command.icon}
        disabled={id === 'import-docx' && readOnly}
        onClick={() => {
          onRun()
          runCommand(command)
        }}
      >
        {command.label}
      </Button>
    )
  }
  return <div className={styles.files}>{['import-docx', 'export-docx', 'export-pdf', 'export-html'].map(button)}</div>
}
