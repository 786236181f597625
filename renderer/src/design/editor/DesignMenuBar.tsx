// The menus of a design, from its commands.
import { useMemo } from 'react'
import {
  buildFileMenuItems,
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
import { type DesignMenuId, designAdditions } from './additions.ts'
import type { DesignContext } from './context.ts'

interface DesignMenuBarProps {
  context: DesignContext
  doc?: DocumentActions | undefined
}

const EDIT = [
  ...['undo', 'redo', null, 'cut', 'copy', 'paste', 'duplicate', 'delete'],
  ...[null, 'select-all', 'find', 'find-replace', null, 'save-snippet'],
]

export function DesignMenuBar({ context: { session, commands }, doc }: DesignMenuBarProps) {
  const menus = useMemo(() => {
    const { items, short } = menuItems(commands, 'ds')
    const submenu = (label: string, icon: string, ...ids: string[]) =>
      submenuOf(
        label,
        icon,
        short(...ids).map(({ icon: _, ...item }) => item),
      )
    const file = buildFileMenuItems(doc, 'design')
    const added = (id: DesignMenuId) => designAdditions().flatMap(({ menus: own }) => items(...(own?.[id] ?? [])))
    const masters = (): OfficeMenuEntry[] => {
      const { masters: all = [], editingMasterId } = session.design
      return submenuOf('Master pages', 'auto_stories', [
        ...items('new-master'),
        ...(all.length ? [MENU_LINE] : []),
        ...all.map(({ id, name }): OfficeMenuEntry => {
          const active = id === editingMasterId
          return {
            kind: 'item',
            label: `Edit ${name}`,
            active,
            ...(session.readOnly && { disabled: true }),
            run: () => session.editMaster(active ? null : id),
          }
        }),
        ...(editingMasterId ? [MENU_LINE, ...items('stop-master')] : []),
      ])
    }
    const built: [string, string, () => OfficeMenuEntry[]][] = [
      ['file', 'File', () => fileMenu(file, submenu('Download', 'download', 'export-png', 'export-pdf'))],
      ['edit', 'Edit', () => [...items(...EDIT), ...added('edit')]],
      [
        'insert',
        'Insert',
        () => [
          ...items('insert-text', 'insert-image'),
          ...submenu('Shape', 'category', 'insert-rect', 'insert-round-rect', 'insert-ellipse', 'insert-triangle'),
          ...items('insert-line', 'insert-table', 'insert-chart', null, 'insert-page-number', null, 'insert-snippet', 'insert-widget'),
          ...added('insert'),
          MENU_LINE,
          ...givenItem(file?.meeting),
        ],
      ],
      [
        'layout',
        'Layout',
        () => [
          ...items('layout', 'styles', 'swatches', 'guides', 'facing', null),
          ...masters(),
          ...items(null, 'add-page', 'duplicate-page', 'del-page', null, 'link-frames', 'unlink-frame', 'story-text'),
          ...added('layout'),
        ],
      ],
      ['tools', 'Tools', () => [...added('tools'), ...items('a11y', 'print-pdf')]],
      ['help', 'Help', () => [...items('shortcuts'), ...added('help')]],
    ]
    const open = (build: () => OfficeMenuEntry[]) => () => {
      session.settle()
      return build()
    }
    return built.map(([id, label, build]): OfficeMenu => ({ id, label, build: open(build) }))
  }, [commands, doc, session])
  return <OfficeMenuBar menus={menus} testid="design-menubar" itemTestid="design-menu" />
}
