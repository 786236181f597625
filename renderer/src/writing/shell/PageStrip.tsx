// The Layout and Review tabs.
import { useEffect, useState } from 'react'
import { BarButton, BarToggle, commandShortcut, runCommand } from '../../editorKit/index.ts'
import { useFact } from '../facts.ts'
import { hasTrackedMarks } from '../review.ts'
import { commandOf, useDocSession } from '../session.ts'
import { Rule } from './FormatStrip.tsx'

function CommandButton({ id, label, readOnlySafe }: { id: string; label?: string; readOnlySafe?: boolean }) {
  const { commands } = useDocSession()
  const command = commandOf(commands, `doc-${id}`, 'PageStrip')
  const shortcut = commandShortcut(command)
  return (
    <BarButton
      label={label ?? command.barLabel ?? command.label}
      showLabel
      {...(command.icon && { icon: command.icon })}
      {...(shortcut && { shortcut })}
      {...(readOnlySafe && { readOnlySafe })}
      testid={command.id}
      onClick={() => runCommand(command)}
    />
  )
}

interface LayoutStripProps {
  ruler: boolean
  onRuler: (on: boolean) => void
}

export function LayoutStrip({ ruler, onRuler }: LayoutStripProps) {
  const { pageView, page, setPage, commands, panels, togglePanel } = useDocSession()
  const isWide = page.orientation === 'landscape'
  return (
    <>
      <BarToggle
        icon="description"
        label="Page view"
        showLabel
        readOnlySafe
        pressed={pageView}
        testid="doc-page-view"
        onChange={(on) => runCommand(commandOf(commands, on ? 'doc-page-paged' : 'doc-page-continuous', 'LayoutStrip'))}
      />
      <BarToggle
        icon="straighten"
        label="Ruler"
        showLabel
        readOnlySafe
        disabled={!pageView}
        disabledReason="The ruler belongs to the page view."
        pressed={ruler && pageView}
        onChange={onRuler}
      />
      <Rule />
      <BarButton
        icon="draft"
        label={`${page.size === 'a4' ? 'A4' : 'Letter'} — paper size`}
        showLabel
        testid="doc-paper-size"
        onClick={() => setPage({ size: page.size === 'a4' ? 'letter' : 'a4' })}
      />
      <BarButton
        icon={isWide ? 'crop_landscape' : 'crop_portrait'}
        label={isWide ? 'Landscape' : 'Portrait'}
        showLabel
        onClick={() => setPage({ orientation: isWide ? 'portrait' : 'landscape' })}
      />
      <BarToggle
        icon="margin"
        label="Margins"
        showLabel
        controls="shell-panel-margins"
        disabled={!pageView}
        disabledReason="Margins belong to the page view."
        pressed={panels.includes('margins') && pageView}
        onChange={() => togglePanel('margins')}
      />
      <BarToggle
        icon="toolbar"
        label="Header and footer"
        showLabel
        controls="shell-panel-headerfooter"
        disabled={!pageView}
        disabledReason="Header and footer belong to the page view."
        pressed={panels.includes('headerfooter') && pageView}
        onChange={() => togglePanel('headerfooter')}
      />
      <Rule />
      <CommandButton id="insert-toc" label="Contents" />
      <CommandButton id="insert-footnote" label="Footnote" />
    </>
  )
}

export function ReviewStrip() {
  const { editor, suggesting, setSuggesting } = useDocSession()
  const [open, setOpen] = useState(() => hasTrackedMarks(editor.state.doc))
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () => {
      clearTimeout(timer)
      timer = setTimeout(() => !editor.isDestroyed && setOpen(hasTrackedMarks(editor.state.doc)), 200)
    }
    editor.on('update', look)
    return () => {
      clearTimeout(timer)
      editor.off('update', look)
    }
  }, [editor])
  const isHere = useFact((facts) => facts.inChange)
  const settle = { showLabel: true, disabled: !open, disabledReason: 'There are no suggested changes.' }
  const here = { disabled: !isHere, disabledReason: 'Put the cursor into a suggested change.' }
  return (
    <>
      <BarToggle icon="rate_review" label="Suggest changes" showLabel pressed={suggesting} testid="doc-suggest" onChange={setSuggesting} />
      <BarButton
        icon="check"
        label="Accept this change"
        testid="doc-accept"
        {...here}
        onClick={() => editor.chain().focus().acceptChange().run()}
      />
      <BarButton
        icon="close"
        label="Reject this change"
        testid="doc-reject"
        {...here}
        onClick={() => editor.chain().focus().rejectChange().run()}
      />
      <BarButton
        icon="done_all"
        label="Accept all"
        testid="doc-accept-all"
        {...settle}
        onClick={() => editor.commands.acceptAllChanges()}
      />
      <BarButton icon="undo" label="Reject all" testid="doc-reject-all" {...settle} onClick={() => editor.commands.rejectAllChanges()} />
      <Rule />
      <CommandButton id="comments" label="Comments" readOnlySafe />
      <Rule />
      <CommandButton id="wordcount" readOnlySafe />
      <CommandButton id="a11y" readOnlySafe />
    </>
  )
}
