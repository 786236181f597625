// What a widget that lives in Files is filled with, read from a model's action.
import { isObject } from '../records/common.ts'

export interface OutlineNode {
  label: string
  children?: OutlineNode[]
}
export interface WidgetFileItem {
  title: string
  dueAt?: number | null
}
export interface WidgetFileFields {
  text?: string
  items?: WidgetFileItem[]
  columns?: string[]
  /** By position, as the columns stand. */
  rows?: string[][]
  outline?: OutlineNode[]
}

const MOST_ITEMS = 200
const MOST_COLUMNS = 40
const MOST_ROWS = 500
const MOST_NODES = 60
const DEEPEST = 6

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

function readItem(value: unknown): WidgetFileItem[] {
  if (isFilled(value)) return [{ title: value.trim() }]
  if (!isObject(value) || !isFilled(value.title)) return []
  return [{ title: value.title.trim(), dueAt: typeof value.dueAt === 'number' ? value.dueAt : null }]
}
const cellText = (value: unknown): string => (value == null ? '' : typeof value === 'object' ? JSON.stringify(value) : String(value))

export function cleanOutline(nodes: unknown, depth = 0): OutlineNode[] {
  if (depth > DEEPEST) return []
  return listOf(nodes)
    .slice(0, MOST_NODES)
    .flatMap((node) => {
      if (!isObject(node) || !isFilled(node.label)) return []
      const children = Array.isArray(node.children) && { children: cleanOutline(node.children, depth + 1) }
      return [{ label: node.label.trim(), ...children }]
    })
}

/** Fields that would be empty are left out. */
export function parseWidgetFileFields(action: Readonly<Record<string, unknown>>): WidgetFileFields {
  const items = listOf(action.items).flatMap(readItem).slice(0, MOST_ITEMS)
  const columns = listOf(action.columns).filter(isFilled).slice(0, MOST_COLUMNS)
  const rows = listOf(action.rows)
    .filter((row) => Array.isArray(row))
    .slice(0, MOST_ROWS)
    .map((row: unknown[]) => row.map(cellText))
  const outline = cleanOutline(action.outline)
  return {
    ...(isFilled(action.text) && { text: action.text }),
    ...(items.length && { items }),
    ...(columns.length && { columns }),
    ...(rows.length && { rows }),
    ...(outline.length && { outline }),
  }
}
