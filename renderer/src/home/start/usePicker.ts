// The list that an "@" opens.
import { useEffect, useMemo, useState } from 'react'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../../lib/api/index.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { hitRows, localRows, mentionQuery, mergeRows, type PickerRow } from './pickerRows.ts'

const DELAY_MS = 140
const LEAST = 2
const NONE: readonly PickerRow[] = []

export interface Picker {
  rows: readonly PickerRow[]
  query: string | null
  highlight: number
  setHighlight: (row: number) => void
  move: (by: number) => void
  dismiss: () => void
}

export function usePicker(text: string): Picker {
  const nodes = useNodeStore((state) => state.nodes)
  const [dismissed, setDismissed] = useState<string | null>(null)
  const [found, setFound] = useState<{ query: string; hits: readonly SearchHit[] }>({ query: '', hits: [] })
  const typed = mentionQuery(text)
  const query = text === dismissed ? null : typed
  const [at, setAt] = useState<{ query: string | null; row: number }>({ query: null, row: 0 })
  const highlight = at.query === query ? at.row : 0
  const setHighlight = (row: number) => setAt({ query, row })

  useEffect(() => {
    const wanted = query?.trim() ?? ''
    if (wanted.length < LEAST) return
    let isCurrent = true
    const timer = setTimeout(() => {
      api.search.query(wanted).then(
        (hits) => isCurrent && setFound({ query: wanted, hits }),
        () => {},
      )
    }, DELAY_MS)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [query])

  const rows = useMemo(() => {
    if (query === null) return NONE
    const hits = found.query && query.trim().startsWith(found.query) ? hitRows(found.hits, query) : []
    return mergeRows(localRows(query, nodes), hits)
  }, [query, nodes, found])
  return {
    rows,
    query,
    highlight,
    setHighlight,
    move: (by) => setHighlight((Math.min(highlight, rows.length - 1) + by + rows.length) % rows.length),
    dismiss: () => setDismissed(text),
  }
}
