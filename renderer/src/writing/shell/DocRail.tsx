// The tools at the left of a document.
import { memo, useMemo } from 'react'
import { type RailItem, runCommand, ToolRail } from '../../editorKit/index.ts'
import { askAboutText } from '../askAssistant.ts'
import { commandOf, type DocSession, useDocSession } from '../session.ts'

type Item = RailItem<DocSession>

const command = (id: string, label: string, icon: string, order: number, name = id): Item => ({
  id,
  label,
  icon,
  kind: 'action',
  role: 'insert',
  group: 0,
  order,
  onSelect: ({ commands }) => runCommand(commandOf(commands, `doc-${name}`, 'DocRail')),
})
const panel = (id: string, label: string, icon: string, order: number, more: Partial<Item> = {}): Item => ({
  id,
  label,
  icon,
  kind: 'panel',
  role: 'panel',
  group: 2,
  order,
  pinned: true,
  onSelect: ({ togglePanel }) => togglePanel(id),
  ...more,
})

const ITEMS: readonly Item[] = [
  command('image', 'Insert image', 'image', 0, 'insert-image'),
  command('table', 'Insert table', 'table', 1, 'insert-table'),
  { ...command('link', 'Insert link', 'link', 2, 'insert-link'), dialog: true },
  command('divider', 'Divider', 'horizontal_rule', 3),
  { ...command('widget', 'Insert work widget', 'widgets', 4, 'insert-widget'), dialog: true },
  {
    id: 'focus',
    label: 'Focus mode',
    icon: 'center_focus_strong',
    kind: 'toggle',
    role: 'view',
    group: 1,
    order: 0,
    readOnlySafe: true,
    pressed: ({ focusMode }) => focusMode,
    onSelect: ({ commands }) => runCommand(commandOf(commands, 'doc-focus', 'DocRail')),
  },
  panel('styles', 'Styles', 'text_fields', 0),
  panel('headerfooter', 'Header and footer', 'toolbar', 1, { hidden: ({ pageView }) => !pageView }),
  panel('margins', 'Margins', 'margin', 2, { hidden: ({ pageView }) => !pageView }),
  panel('office', 'Open or export Office files', 'file_export', 3, { readOnlySafe: true }),
  {
    id: 'ai',
    label: 'Ask AI',
    icon: 'auto_awesome',
    kind: 'action',
    role: 'ai',
    group: 3,
    order: 0,
    pinned: true,
    onSelect: ({ editor }) => askAboutText(editor),
  },
  {
    id: 'assistant',
    label: 'Show OmbrixAssist',
    icon: 'forum',
    kind: 'action',
    role: 'ai',
    group: 3,
    order: 1,
    pinned: true,
    readOnlySafe: true,
    onSelect: () => dispatchEvent(new Event('zv:open-assistant')),
  },
]

export const DocRail = memo(function DocRail() {
  const session = useDocSession()
  const { panels, readOnly } = session
  const items = useMemo(() => [...ITEMS], [])
  return <ToolRail items={items} ctx={session} openPanels={panels} readOnly={readOnly} testid="doc-rail" ariaLabel="Document tools" />
})
