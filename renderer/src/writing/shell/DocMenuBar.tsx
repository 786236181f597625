// The menus of a document, from its commands.
import { useMemo } from 'react'
import {
  buildFileMenuItems,
  commandMenuItem,
  commandShortMenuItem,
  type EditorCommand,
  fileMenu,
  givenItem,
  MENU_LINE,
  OfficeMenuBar,
  type OfficeMenuEntry,
  submenuOf,
} from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { commandOf } from '../session.ts'

interface DocMenuBarProps {
  commands: ReadonlyMap<string, EditorCommand>
  documentOps?: DocumentActions | undefined
}

export function DocMenuBar({ commands, documentOps }: DocMenuBarProps) {
  const menus = useMemo(() => {
    const item = (id: string) => commandMenuItem(commandOf(commands, `doc-${id}`, 'DocMenuBar'))
    const short = (id: string) => commandShortMenuItem(commandOf(commands, `doc-${id}`, 'DocMenuBar'))
    const submenu = (label: string, icon: string, ...ids: string[]) => submenuOf(label, icon, ids.map(short))
    const file = buildFileMenuItems(documentOps, 'doc')
    const download = submenu('Download', 'download', 'export-docx', 'export-pdf', 'export-html')
    const align = submenu('Align', 'format_align_left', 'align-left', 'align-center', 'align-right', 'align-justify')
    return [
      {
        id: 'file',
        label: 'File',
        build: (): OfficeMenuEntry[] => fileMenu(file, file ? [item('import-docx'), ...download] : download),
      },
      {
        id: 'edit',
        label: 'Edit',
        build: () => [
          item('undo'),
          item('redo'),
          MENU_LINE,
          item('cut'),
          item('copy'),
          item('paste'),
          MENU_LINE,
          item('select-all'),
          item('find'),
          item('find-replace'),
          MENU_LINE,
          { ...item('save-snippet'), hint: 'Keep it for reuse in any document' },
        ],
      },
      {
        id: 'view',
        label: 'View',
        build: () => [item('page-paged'), item('page-continuous'), MENU_LINE, item('outline'), item('comments'), MENU_LINE, item('focus')],
      },
      {
        id: 'insert',
        label: 'Insert',
        build: () => [
          ...['insert-image', 'insert-table', 'insert-toc', 'insert-footnote', 'insert-link', 'divider'].map(short),
          MENU_LINE,
          short('insert-snippet'),
          short('insert-widget'),
          ...(file?.meeting ? [MENU_LINE, ...givenItem(file.meeting)] : []),
        ],
      },
      {
        id: 'format',
        label: 'Format',
        build: () => [
          ...submenu('Text', 'format_bold', 'bold', 'italic', 'underline', 'strike'),
          ...submenu('Paragraph styles', 'title', 'paragraph', 'h1', 'h2', 'h3'),
          ...align,
          ...submenu('Bullets & numbering', 'format_list_bulleted', 'bullets', 'numbers', 'checklist'),
          MENU_LINE,
          item('clear-format'),
        ],
      },
      { id: 'tools', label: 'Tools', build: () => [item('wordcount'), item('a11y')] },
      { id: 'help', label: 'Help', build: () => [item('shortcuts')] },
    ]
  }, [commands, documentOps])
  return <OfficeMenuBar menus={menus} testid="doc-menubar" itemTestid="doc-menu" />
}
