// The widgets behind what the search has found: those with the words themselves, and those that show such a document or table.
import { useEffect, useState } from 'react'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { isWorkWidget } from './assemble.ts'

export interface FoundWidget {
  widget: Widget
  snippet: string
  /** On which it stands, each once. */
  deskIds: readonly string[]
}

/** Copies that are kept in step are one thing. */
export const isSameWidget = (a: Widget, b: Widget): boolean => a.id === b.id || (a.syncGroupId !== null && a.syncGroupId === b.syncGroupId)

async function widgetsOf({ type, id, docType }: SearchHit): Promise<readonly Widget[]> {
  if (type === 'widget') return [await api.widgets.get(id)].filter((widget) => widget !== null)
  const kind = type === 'table-row' ? 'table' : type === 'document' ? docType : null
  return kind ? (await api.widgets.listByKind(kind)).filter(({ content }) => content === id) : []
}

/** null while the first ones are looked up. */
export function useFoundWidgets(hits: readonly SearchHit[]): { found: readonly FoundWidget[] | null; failed: boolean } {
  const [state, setState] = useState<{ found: readonly FoundWidget[] | null; failed: boolean }>({ found: null, failed: false })
  useEffect(() => {
    let isStale = false
    const look = async () => {
      const lists = await Promise.all(hits.map(widgetsOf))
      const found: FoundWidget[] = []
      for (const [at, widgets] of lists.entries()) {
        for (const widget of widgets.filter(isWorkWidget)) {
          const known = found.findIndex((one) => isSameWidget(one.widget, widget))
          const before = found[known]
          if (!before) found.push({ widget, snippet: hits[at]?.snippet ?? '', deskIds: [widget.taskId] })
          else if (!before.deskIds.includes(widget.taskId)) found[known] = { ...before, deskIds: [...before.deskIds, widget.taskId] }
        }
      }
      return found
    }
    look().then(
      (found) => isStale || setState({ found, failed: false }),
      () => isStale || setState({ found: null, failed: true }),
    )
    return () => {
      isStale = true
    }
  }, [hits])
  return state
}
