// The menus of a diagram, from its commands.
import { useMemo } from 'react'
import { MENU } from '../../../../shared/commands.ts'
import type { LayoutAlgorithm, LayoutDirection } from '../../../../shared/diagrams/layout/layoutDiagram.ts'
import { getShape, SHAPE_CATEGORIES, shapesInCategory } from '../../../../shared/diagrams/registry.ts'
import {
  buildFileMenuItems,
  commandMenuItem,
  fileMenu,
  givenItem,
  MENU_LINE,
  type OfficeMenu,
  OfficeMenuBar,
  type OfficeMenuEntry,
  submenuOf,
} from '../../editorKit/index.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { align, distribute, layout } from '../actions/arrange.ts'
import { copyMermaid, exportAs, exportText, type PictureFormat } from '../actions/interchange.ts'
import { addShape } from '../actions/shapes.ts'
import type { Alignment } from '../graph/graph.ts'
import type { DiagramContext } from './context.ts'

export const COMMON_SHAPES = ['process', 'decision', 'terminator', 'data', 'database', 'circle'] as const

export const ALIGNMENTS: readonly (readonly [Alignment, string, string])[] = [
  ['left', 'Left', 'align_horizontal_left'],
  ['hcenter', 'Centre', 'align_horizontal_center'],
  ['right', 'Right', 'align_horizontal_right'],
  ['top', 'Top', 'align_vertical_top'],
  ['vcenter', 'Middle', 'align_vertical_center'],
  ['bottom', 'Bottom', 'align_vertical_bottom'],
]
const LAYOUTS: readonly (readonly [string, LayoutAlgorithm, LayoutDirection])[] = [
  ['Hierarchy, top to bottom', 'layered', 'TB'],
  ['Hierarchy, left to right', 'layered', 'LR'],
  ['Tree', 'tree', 'TB'],
  ['Mind map', 'mindmap', 'LR'],
  ['Radial', 'radial', 'TB'],
  ['Organic', 'organic', 'TB'],
  ['Grid', 'grid', 'TB'],
]

interface DiagramMenuBarProps {
  context: DiagramContext
  doc: DocumentActions | undefined
  title: () => string
  ribbon: { shown: boolean; toggle: () => void }
}

export function DiagramMenuBar({ context, doc, title, ribbon }: DiagramMenuBarProps) {
  const latest = { ribbon, title }
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the items ask for when they open is read then
  const menus = useMemo(() => {
    const { session, commands, singlePage } = context
    const items = (...ids: string[]) =>
      ids.flatMap((id) => {
        const command = commands.get(`dg-${id}`)
        return command ? [commandMenuItem(command)] : []
      })
    /** On while that command is, with words and an effect of its own. */
    const like = (id: string, label: string, run: () => unknown, icon?: string): OfficeMenuEntry[] =>
      items(id).map(({ shortcut: _, icon: __, active: ___, ...item }) => ({ ...item, label, run, ...(icon && { icon }) }))
    const plain = (label: string, run: () => unknown, extra: object = {}): OfficeMenuEntry => ({ kind: 'item', label, run, ...extra })
    const file = buildFileMenuItems(doc, 'map')
    const hasSelection = () => session.state.selection.nodes.size > 0
    const picture = (label: string, format: PictureFormat, scope?: 'selection') =>
      plain(
        label,
        () => exportAs(session, latest.title(), format, scope),
        scope && !hasSelection() ? { disabled: true, hint: 'Select a shape first.' } : {},
      )
    const text = (label: string, kind: 'mermaid' | 'drawio' | 'json') => plain(label, () => exportText(session, latest.title(), kind))
    const panel = (id: string, label: string, icon: string) =>
      plain(label, () => session.togglePanel(id), { icon, active: session.state.panels.includes(id) })

    const built: [string, string, () => OfficeMenuEntry[]][] = [
      [
        'file',
        'File',
        () =>
          fileMenu(file, [
            ...submenuOf(
              'Import',
              'upload_file',
              items('insert-mermaid', ...(singlePage ? [] : ['import-drawio']), 'import-vsdx', ...(singlePage ? [] : ['import-json'])),
            ),
            ...submenuOf(MENU.download.label, 'download', [
              picture('PNG image', 'png'),
              picture('SVG (vector)', 'svg'),
              picture('JPG image', 'jpg'),
              picture('PDF', 'pdf'),
              picture('Selection as PNG', 'png', 'selection'),
              picture('Selection as SVG', 'svg', 'selection'),
              text('Mermaid (.mmd)', 'mermaid'),
              plain('Copy as Mermaid', () => copyMermaid(session)),
              text('draw.io (.drawio), all pages', 'drawio'),
              text('OmbrixDiagrams JSON', 'json'),
            ]),
          ]),
      ],
      [
        'edit',
        'Edit',
        () => [
          ...items('undo', 'redo'),
          MENU_LINE,
          ...items('cut', 'copy', 'paste', 'duplicate', 'delete', 'save-snippet'),
          MENU_LINE,
          ...items('select-all', 'find', 'find-replace'),
          MENU_LINE,
          ...items('copy-style', 'paste-style'),
        ],
      ],
      [
        'view',
        'View',
        () => [
          ...items('fit', 'zoom-selection', 'zoom-in', 'zoom-out', 'actual-size'),
          MENU_LINE,
          panel('library', 'Shape library', 'category'),
          panel('layers', 'Layers', 'layers'),
          plain('Ribbon', () => latest.ribbon.toggle(), { icon: 'view_day', active: latest.ribbon.shown }),
          MENU_LINE,
          ...items('grid', 'snap', 'guides', 'line-jumps', 'minimap'),
        ],
      ],
      [
        'insert',
        'Insert',
        () => [
          ...COMMON_SHAPES.flatMap((id) => like('insert-shape', getShape(id).label, () => addShape(session, id))),
          MENU_LINE,
          ...SHAPE_CATEGORIES.flatMap((category) => {
            const shapes = shapesInCategory(category)
            const entries = shapes.flatMap(({ id, label }) => like('insert-shape', label, () => addShape(session, id)))
            return submenuOf(`${category} shapes`, 'category', entries)
          }),
          MENU_LINE,
          ...items('insert-text', 'insert-table', 'insert-sticky', 'insert-swimlane', 'insert-image'),
          MENU_LINE,
          ...items('insert-from-table', 'insert-template', 'insert-mermaid', 'snippet', 'ai-diagram'),
          MENU_LINE,
          ...items('new-page'),
          MENU_LINE,
          ...items('insert-widget'),
          MENU_LINE,
          ...givenItem(file?.meeting),
        ],
      ],
      [
        'arrange',
        'Arrange',
        () => {
          const hidden = session.page.nodes.filter((node) => node.hidden).length
          const showAll = items('show-hidden').map((item) => (hidden ? { ...item, label: `${item.label} (${hidden})` } : item))
          return [
            ...items('front', 'forward', 'backward', 'back'),
            MENU_LINE,
            ...items('group', 'ungroup', 'lock', 'hide'),
            ...showAll,
            MENU_LINE,
            ...submenuOf(
              'Align',
              'align_horizontal_left',
              ALIGNMENTS.flatMap(([mode, label]) => like('align', label, () => align(session, mode))),
            ),
            ...submenuOf('Distribute', 'horizontal_distribute', [
              ...like('distribute', 'Horizontally', () => distribute(session, 'h')),
              ...like('distribute', 'Vertically', () => distribute(session, 'v')),
            ]),
            ...submenuOf('Rotate & flip', 'rotate_right', items('rotate-right', 'rotate-left', 'flip-h', 'flip-v')),
            MENU_LINE,
            ...items('tidy'),
            ...submenuOf(
              'Auto layout',
              'account_tree',
              LAYOUTS.flatMap(([label, algorithm, direction]) => like('auto-layout', label, () => layout(session, algorithm, direction))),
            ),
          ]
        },
      ],
      ['help', 'Help', () => [...items('shortcuts'), plain('How to diagram', () => session.openDialog('shortcuts'), { icon: 'help' })]],
    ]
    const open = (build: () => OfficeMenuEntry[]) => () => {
      session.settle()
      return build()
    }
    return built.map(([id, label, build]): OfficeMenu => ({ id, label, build: open(build) }))
  }, [context, doc, ribbon.shown])
  return <OfficeMenuBar menus={menus} testid="diagram-menubar" itemTestid="diagram-menu" />
}
