// The menus of a sheet, from its commands.
import { useMemo } from 'react'
import {
  buildFileMenuItems,
  commandMenuItem,
  commandShortMenuItem,
  type EditorCommand,
  fileMenu,
  givenItem,
  MENU_LINE,
  type OfficeMenu,
  OfficeMenuBar,
  type OfficeMenuEntry,
  submenuOf,
} from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { DOWNLOAD } from './commands.ts'

interface SheetMenuBarProps {
  commands: ReadonlyMap<string, EditorCommand>
  doc?: DocumentActions | undefined
}

export function SheetMenuBar({ commands, doc }: SheetMenuBarProps) {
  const menus = useMemo(() => {
    const command = (id: string) => {
      const found = commands.get(`sheet-${id}`)
      if (!found) throw new Error(`SheetMenuBar: no command "sheet-${id}" in the registry`)
      return found
    }
    const item = (id: string) => commandMenuItem(command(id))
    const short = (id: string) => commandShortMenuItem(command(id))
    /** Commands that other parts of the application bring. */
    const brought = (...ids: string[]) => ids.flatMap((id) => (commands.has(`sheet-${id}`) ? [item(id)] : []))
    const submenu = (label: string, icon: string, ids: readonly string[]) =>
      submenuOf(label, icon, ids.filter((id) => commands.has(`sheet-${id}`)).map(short))
    const file = buildFileMenuItems(doc, 'sheet')
    const built: [string, string, () => OfficeMenuEntry[]][] = [
      [
        'file',
        'File',
        () =>
          fileMenu(file, [
            item('page-setup'),
            item('import'),
            ...submenu(DOWNLOAD, 'download', ['export-xlsx', 'export-csv', 'export-pdf']),
          ]),
      ],
      [
        'edit',
        'Edit',
        () => [
          item('undo'),
          item('redo'),
          MENU_LINE,
          item('cut'),
          item('copy'),
          item('paste'),
          item('delete'),
          MENU_LINE,
          item('select-all'),
          MENU_LINE,
          item('find'),
          item('find-replace'),
          MENU_LINE,
          ...brought('save-snippet'),
        ],
      ],
      [
        'insert',
        'Insert',
        () => [
          ...['row-above', 'row-below', 'col-left', 'col-right'].map(short),
          MENU_LINE,
          ...submenu('Chart', 'bar_chart', ['chart-bar', 'chart-line', 'chart-pie', 'chart-area', 'chart-scatter']),
          item('pivot'),
          item('sparkline'),
          MENU_LINE,
          short('add-sheet'),
          MENU_LINE,
          ...brought('insert-snippet'),
          MENU_LINE,
          ...givenItem(file?.meeting),
        ],
      ],
      [
        'format',
        'Format',
        () => [
          ...submenu('Text', 'format_bold', ['bold', 'italic', 'underline']),
          ...submenu('Number', 'numbers', ['numfmt-general', 'numfmt-number', 'numfmt-percent', 'numfmt-currency', 'numfmt-date']),
          ...submenu('Alignment', 'format_align_left', ['align-left', 'align-center', 'align-right']),
          MENU_LINE,
          item('cond-format'),
          item('clear-format'),
        ],
      ],
      ['data', 'Data', () => [item('sort-asc'), item('sort-desc'), MENU_LINE, item('filter'), item('validation'), item('named-ranges')]],
      ...(commands.has('sheet-ai-fill')
        ? [['tools', 'Tools', () => [item('ai-fill'), item('ai-formula')]] as [string, string, () => OfficeMenuEntry[]]]
        : []),
      ['help', 'Help', () => [item('shortcuts')]],
    ]
    return built.map(([id, label, build]): OfficeMenu => ({ id, label, build: () => build() }))
  }, [commands, doc])
  return <OfficeMenuBar menus={menus} testid="sheet-menubar" itemTestid="sheet-menu" />
}
