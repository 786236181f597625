// How a widget remembers the way it shows its table: as text in the record's `layout`.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { type FilterRule, TABLE_VIEWS, type TableViewConfig } from './types.ts'

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
const MOST_RULES = 50

function readRule(value: unknown): FilterRule[] {
  if (!isObject(value)) return []
  const [id, columnId, operator] = [value.id, value.columnId, value.operator].map(textOf)
  return id && columnId && operator ? [{ id, columnId, operator, ...('value' in value && { value: value.value }) }] : []
}

export function readViewConfig(layout: string | null): TableViewConfig {
  const stored = parseJson(layout ?? '')
  if (!isObject(stored)) return {}
  const { filter, group, widths } = stored
  const rules = isObject(filter) && Array.isArray(filter.rules) ? filter.rules.slice(0, MOST_RULES).flatMap(readRule) : []
  const groupColumn = isObject(group) ? textOf(group.columnId) : undefined
  const config: TableViewConfig = {
    view: TABLE_VIEWS.find((view) => view === stored.view),
    filter: rules.length ? { conjunction: isObject(filter) && filter.conjunction === 'or' ? 'or' : 'and', rules } : undefined,
    group:
      isObject(group) && groupColumn
        ? {
            columnId: groupColumn,
            collapsed: Array.isArray(group.collapsed) ? group.collapsed.filter((key) => typeof key === 'string') : [],
            direction: group.direction === 'desc' ? 'desc' : 'asc',
          }
        : undefined,
    kanbanColumnId: textOf(stored.kanbanColumnId),
    calendarColumnId: textOf(stored.calendarColumnId),
    ganttStartColumnId: textOf(stored.ganttStartColumnId),
    ganttEndColumnId: textOf(stored.ganttEndColumnId),
    widths: isObject(widths)
      ? Object.fromEntries(Object.entries(widths).filter((entry): entry is [string, number] => Number.isFinite(entry[1])))
      : undefined,
  }
  return JSON.parse(JSON.stringify(config))
}
