// What the columns of the board are, and which cards stand in them.
import type { Widget, WidgetLink } from '../../../../../shared/records/widget.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { isShownInViews } from '../viewParts.ts'
import type { BoardConfig } from './boardConfig.ts'

export const CARD_WIDTH = 256
export const COLUMN_PADDING = 16
export const COLUMN_WIDTHS = { least: 180, most: 640 }

export interface BoardColumn {
  id: string
  title: string
  items: readonly Widget[]
  width: number
  swatch?: string
  /** A card can be put here, which changes this of the widget. */
  value?: string | null
}

export const STATUS_COLUMNS = [
  { id: 'todo', title: 'To sort' },
  { id: 'doing', title: 'In progress' },
  { id: 'done', title: 'Done' },
  { id: 'reference', title: 'Reference' },
] as const
const statusColumnOf = (status: string | null) => STATUS_COLUMNS.find(({ id }) => id === status)?.id ?? 'todo'

/** Days are those of the user, so that this morning's card is today's in the evening as well. */
export function recencyBucket(createdAt: number, now: number): { id: string; label: string; order: number } {
  const startOfDay = (back: number) => {
    const day = new Date(now)
    return new Date(day.getFullYear(), day.getMonth(), day.getDate() - back).getTime()
  }
  if (createdAt >= startOfDay(0)) return { id: 'today', label: 'Today', order: 0 }
  if (createdAt >= startOfDay(6)) return { id: 'week', label: 'This week', order: 1 }
  return createdAt >= startOfDay(29) ? { id: 'month', label: 'This month', order: 2 } : { id: 'older', label: 'Earlier', order: 3 }
}

/** In the order in which each key first comes. */
function groupBy<T, K>(items: readonly T[], keyOf: (item: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

export function clusterByWires(
  cards: readonly Pick<Widget, 'id'>[],
  links: readonly Pick<WidgetLink, 'sourceWidgetId' | 'targetWidgetId'>[],
) {
  const parents = new Map(cards.map(({ id }) => [id, id]))
  const find = (id: string): string => {
    let at = id
    for (let above = parents.get(at); above && above !== at; above = parents.get(at)) at = above
    return at
  }
  for (const { sourceWidgetId, targetWidgetId } of links) {
    if (parents.has(sourceWidgetId) && parents.has(targetWidgetId)) parents.set(find(sourceWidgetId), find(targetWidgetId))
  }
  const groups = groupBy(
    cards.map(({ id }) => id),
    find,
  )
  const clusters = [...groups.values()].filter((ids) => ids.length > 1)
  const together = new Set(clusters.flat())
  return { clusters, loose: new Set(cards.map(({ id }) => id).filter((id) => !together.has(id))) }
}

type Column = Omit<BoardColumn, 'width'>

/** One column for each value that cards have, by name, with the one for cards that have none at the end. */
function byLabel(cards: readonly Widget[], prefix: string, labelOf: (card: Widget) => string, last?: string): Column[] {
  return [...groupBy(cards, labelOf)]
    .sort(([a], [b]) => Number(a === last) - Number(b === last) || a.localeCompare(b))
    .map(([title, items]) => ({ id: `${prefix}:${title}`, title, items }))
}

export interface BoardFacts {
  links: readonly WidgetLink[]
  topicByWidget: Readonly<Record<string, string>>
  now?: number
}

function columnsOf(widgets: readonly Widget[], config: BoardConfig, { links, topicByWidget, now = Date.now() }: BoardFacts): Column[] {
  const cards = widgets.filter(isShownInViews)
  const oldestFirst = (a: Widget, b: Widget) => a.createdAt - b.createdAt
  switch (config.groupBy) {
    case 'status':
      return STATUS_COLUMNS.map(({ id, title }) => ({
        id,
        title,
        value: id,
        items: cards.filter((card) => statusColumnOf(card.status) === id).sort(oldestFirst),
      }))
    case 'connections': {
      const { clusters, loose } = clusterByWires(cards, links)
      const byId = new Map(cards.map((card) => [card.id, card]))
      const linked = clusters.map((ids, index): Column => {
        const items = ids.flatMap((id) => byId.get(id) ?? [])
        const named = items.find((card) => card.title.trim()) ?? items[0]
        return { id: `cluster:${index}`, title: `Linked · ${named ? widgetDisplayTitle(named) : `Group ${index + 1}`}`, items }
      })
      const rest = { id: 'cluster:loose', title: 'Unconnected', items: cards.filter(({ id }) => loose.has(id)) }
      return loose.size || !linked.length ? [...linked, rest] : linked
    }
    case 'section': {
      const sections = widgets.filter(({ kind, archived }) => kind === 'section' && !archived)
      const ids = new Set(sections.map(({ id }) => id))
      const columns = sections
        .map(({ id, title }) => ({
          id: `section:${id}`,
          title: title.trim() || 'Section',
          value: id,
          items: cards.filter((card) => card.parentSectionId === id),
        }))
        .sort((a, b) => a.title.localeCompare(b.title))
      const items = cards.filter((card) => !ids.has(card.parentSectionId ?? ''))
      return [...columns, ...(items.length || !columns.length ? [{ id: 'section:none', title: 'Ungrouped', value: null, items }] : [])]
    }
    case 'recency': {
      const buckets = new Map<string, Column & { order: number }>()
      for (const card of cards) {
        const { id, label, order } = recencyBucket(card.createdAt, now)
        const bucket = buckets.get(id)
        buckets.set(id, { id: `recency:${id}`, title: label, order, items: [...(bucket?.items ?? []), card] })
      }
      return [...buckets.values()].sort((a, b) => a.order - b.order)
    }
    case 'topic':
      return byLabel(cards, 'topic', ({ id }) => topicByWidget[id]?.trim() || 'Uncategorised', 'Uncategorised')
    case 'kind':
      return byLabel(cards, 'kind', ({ kind }) => findWidgetKind(kind)?.label ?? kind)
    case 'color':
      return byLabel(cards, 'color', ({ color }) => color?.toLowerCase() || 'No label', 'No label').map((column) =>
        column.title === 'No label' ? { ...column, value: null } : { ...column, title: 'Label', swatch: column.title, value: column.title },
      )
    default: {
      const { columns, assign, order } = config
      const known = new Set(columns.map(({ id }) => id))
      const columnOf = ({ id }: Widget) => (known.has(assign[id] ?? '') ? assign[id] : columns[0]?.id)
      const place = ({ id }: Widget) => order[id] ?? 0
      const groups = groupBy(cards, columnOf)
      return columns.map(({ id, title }) => ({
        id,
        title,
        value: id,
        items: (groups.get(id) ?? []).sort((a, b) => place(a) - place(b) || oldestFirst(a, b)),
      }))
    }
  }
}

export const groupBoardColumns = (widgets: readonly Widget[], config: BoardConfig, facts: BoardFacts): BoardColumn[] =>
  columnsOf(widgets, config, facts).map((column) => ({ ...column, width: config.widths[column.id] ?? CARD_WIDTH + COLUMN_PADDING }))
