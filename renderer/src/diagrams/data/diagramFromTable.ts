// Builds a diagram from the rows of a table; each shape stays bound to its row.

import { getTheme } from '../../../../shared/diagrams/themes.ts'
import type { MapEdge, MapNode } from '../../../../shared/diagrams/types.ts'
import type { Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { formatTableCell, primaryColumn } from './tableText.ts'

export type TableDiagramKind = 'orgchart' | 'flow' | 'mindmap' | 'cards'

export interface TableDiagramOptions {
  kind: TableDiagramKind
  labelColumnId?: string
  /** The manager, the next steps or the group, as the kind has it. */
  linkColumnId?: string
  colorColumnId?: string
  fieldColumnIds?: readonly string[]
  shape?: string
  idPrefix?: string
}

const MOST_WARNINGS = 20
const { palette } = getTheme('ombrix')
const colourAt = (index: number): string => palette[index % palette.length] ?? '#2563eb'
const normal = (text: string) => text.trim().toLowerCase()

export function diagramFromTable(
  table: Pick<Table, 'id' | 'title' | 'schema'>,
  rows: readonly TableRow[],
  options: TableDiagramOptions,
): { nodes: MapNode[]; edges: MapEdge[]; warnings: string[] } {
  const { kind, idPrefix = `t${table.id.slice(0, 6)}-` } = options
  const { columns } = table.schema
  const columnOf = (id: string | undefined): TableColumn | undefined => columns.find((column) => column.id === id)
  const labels = columnOf(options.labelColumnId) ?? primaryColumn(table)
  if (!labels) return { nodes: [], edges: [], warnings: ['This table has no columns.'] }
  const [links, colours] = [columnOf(options.linkColumnId), columnOf(options.colorColumnId)]
  const fields = (options.fieldColumnIds ?? []).filter((id) => columnOf(id))
  const shape = options.shape ?? (kind === 'mindmap' ? 'terminator' : 'process')
  const idOf = (row: TableRow) => idPrefix + row.id
  const labelOf = (row: TableRow) => formatTableCell(row.cells[labels.id], labels)
  const ownColour = (row: TableRow) => {
    const value = colours && row.cells[colours.id]
    const first = Array.isArray(value) ? value[0] : value
    return colours?.config.options?.find(({ id }) => id === first)?.color
  }

  const nodes: MapNode[] = rows.map((row, at) => ({
    id: idOf(row),
    x: 0,
    y: 0,
    label: labelOf(row),
    shape,
    color: ownColour(row) ?? colourAt(at),
    ...(fields.length && { width: 170, height: 48 + 16 * fields.length }),
    binding: { source: { kind: 'table', tableId: table.id, rowId: row.id }, ...(fields.length && { fields }) },
  }))
  const edges = new Map<string, MapEdge>()
  const warnings = new Set<string>()
  const join = (id: string, source: string, target: string, more: Partial<MapEdge>) => {
    if (!edges.has(id)) edges.set(id, { id, source, target, style: 'solid', ...more })
  }

  const byId = new Map(rows.map((row) => [row.id, row]))
  const byLabel = new Map<string, TableRow>()
  for (const row of rows) {
    const label = normal(labelOf(row))
    if (label && !byLabel.has(label)) byLabel.set(label, row)
  }
  const linkedTo = (row: TableRow): TableRow[] => {
    if (!links) return []
    const value = row.cells[links.id]
    if (links.type === 'relation') return (Array.isArray(value) ? value : []).flatMap((id) => byId.get(String(id)) ?? [])
    return formatTableCell(value, links)
      .split(',')
      .flatMap((piece) => {
        if (!piece.trim()) return []
        const found = byLabel.get(normal(piece))
        if (!found) warnings.add(`"${piece.trim()}" (in ${links.label}) does not match any row’s ${labels.label}.`)
        return found ?? []
      })
  }

  if (kind === 'orgchart') {
    if (!links) warnings.add('Pick the column that names each person’s manager to draw the reporting lines.')
    for (const row of rows)
      for (const manager of linkedTo(row))
        if (manager !== row)
          join(`${idPrefix}e-${manager.id}-${row.id}`, idOf(manager), idOf(row), { routing: 'orthogonal', endArrow: 'none' })
  } else if (kind === 'flow') {
    for (const [at, row] of rows.entries()) {
      const next = rows[at + 1]
      for (const to of links ? linkedTo(row) : next ? [next] : [])
        if (to !== row) join(`${idPrefix}e-${row.id}-${to.id}`, idOf(row), idOf(to), { routing: 'orthogonal' })
    }
  } else if (kind === 'mindmap') {
    const root = `${idPrefix}root`
    const branch = { routing: 'curved', endArrow: 'none' } as const
    nodes.unshift({ id: root, x: 0, y: 0, label: table.title || 'Table', shape: 'circle', color: '#2563eb', width: 150, height: 150 })
    const groups = new Map<string, string>()
    for (const row of rows) {
      let from = root
      if (links) {
        const name = formatTableCell(row.cells[links.id], links) || '(blank)'
        let group = groups.get(name)
        if (!group) {
          group = `${idPrefix}g-${groups.size}`
          nodes.push({ id: group, x: 0, y: 0, label: name, shape: 'terminator', color: colourAt(groups.size + 1) })
          join(`${idPrefix}e-root-${group}`, root, group, branch)
          groups.set(name, group)
        }
        from = group
      }
      join(`${idPrefix}e-${links ? from : 'root'}-${row.id}`, from, idOf(row), branch)
    }
  }
  return { nodes, edges: [...edges.values()], warnings: [...warnings].slice(0, MOST_WARNINGS) }
}
