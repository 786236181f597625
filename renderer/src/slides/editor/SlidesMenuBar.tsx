// The menus of a deck, from its commands.
import { useMemo } from 'react'
import {
  buildFileMenuItems,
  type EditorCommand,
  fileMenu,
  givenItem,
  MENU_LINE,
  menuItems,
  type OfficeMenu,
  OfficeMenuBar,
  type OfficeMenuEntry,
  submenuOf,
} from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { useSlidesSession } from './session.ts'

interface SlidesMenuBarProps {
  commands: ReadonlyMap<string, EditorCommand>
  doc?: DocumentActions | undefined
}

export function SlidesMenuBar({ commands, doc }: SlidesMenuBarProps) {
  const session = useSlidesSession()
  const menus = useMemo(() => {
    const { items, short } = menuItems(commands, 'sl')
    const submenu = (label: string, icon: string, ...ids: string[]) =>
      submenuOf(
        label,
        icon,
        short(...ids).map(({ icon: _, ...item }) => item),
      )
    const file = buildFileMenuItems(doc, 'slides')
    const built: [string, string, () => OfficeMenuEntry[]][] = [
      ['file', 'File', () => fileMenu(file, [...items('import'), ...submenu('Download', 'download', 'export-pptx', 'export-pdf')])],
      [
        'edit',
        'Edit',
        () =>
          items(
            'undo',
            'redo',
            null,
            'cut',
            'copy',
            'paste',
            'dup',
            'del',
            null,
            'select-all',
            null,
            'find',
            'find-replace',
            null,
            'save-snippet',
          ),
      ],
      ['view', 'View', () => items('present', 'a11y')],
      [
        'insert',
        'Insert',
        () => [
          ...items('text', 'image'),
          ...submenu('Shape', 'category', 'shape', 'round-rect', 'ellipse', 'triangle'),
          ...items('line', 'chart', 'table', null, 'snippet', 'widget'),
          MENU_LINE,
          ...givenItem(file?.meeting),
        ],
      ],
      ['slide', 'Slide', () => items('new', 'dup-slide', 'del-slide', null, 'up', 'down')],
      [
        'format',
        'Format',
        () => [
          ...submenu('Align', 'format_align_left', 'al', 'acx', 'ar', 'at', 'amy', 'ab'),
          ...submenu('Distribute', 'horizontal_distribute', 'dh', 'dv'),
          ...items(null, 'group', 'ungroup'),
        ],
      ],
      ['help', 'Help', () => items('shortcuts')],
    ]
    const open = (build: () => OfficeMenuEntry[]) => () => {
      session.settle()
      return build()
    }
    return built.map(([id, label, build]): OfficeMenu => ({ id, label, build: open(build) }))
  }, [commands, doc, session])
  return <OfficeMenuBar menus={menus} testid="slides-menubar" itemTestid="slides-menu" />
}
