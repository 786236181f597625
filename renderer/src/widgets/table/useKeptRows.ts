// Rows that the filter of a table does not hide yet, because somebody is at work in them.
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useTableStore } from '../../lib/stores/tables.ts'
import type { TableFilter } from './types.ts'

/** Longer than the two presses that open a cell: no other row may come under the second one. */
export const SECOND_PRESS_MS = 600

const NONE: ReadonlySet<string> = new Set()
const idsOf = (tableId: string) => (useTableStore.getState().rows[tableId] ?? []).map(({ id }) => id)

/**
 * What was written in stays until the keyboard is in another row, and what was added until it leaves the table.
 * Else the next word would go into the row that takes their place.
 */
export function useKeptRows(tableId: string, filter: TableFilter | undefined) {
  const rules = filter ? JSON.stringify(filter) : ''
  // Another filter hides what it hides.
  const empty = useMemo(() => ({ rules, written: NONE, added: NONE }), [rules])
  const [state, setState] = useState(empty)
  const { written, added } = state.rules === rules ? state : empty
  const kept = useMemo(() => new Set([...written, ...added]), [written, added])

  const isHere = useRef(false)
  /** The rows of the newest change. */
  const newest = useRef(NONE)
  const keep = useCallback(
    (ids: readonly string[], name: 'written' | 'added' = 'written') => {
      // A card carried to another lane is not at work.
      if (!rules || !ids.length || (name === 'written' && !isHere.current)) return
      if (name === 'written') newest.current = new Set(ids)
      setState((now) => {
        const own = now.rules === rules ? now : empty
        return ids.every((id) => own[name].has(id)) ? own : { ...own, [name]: new Set([...own[name], ...ids]) }
      })
    },
    [rules, empty],
  )
  const row = useRef('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const later = (run: () => void) => {
    clearTimeout(timer.current)
    if (rules) timer.current = setTimeout(run, SECOND_PRESS_MS)
  }
  /** The keyboard came to that row, or to something beside the rows. */
  const enter = (id = row.current) => {
    isHere.current = true
    row.current = id
    later(() => {
      const left = newest.current.has(id) ? newest.current : NONE
      setState((now) => (now.written.size > left.size ? { ...now, written: left } : now))
    })
  }
  return {
    kept,
    keep,
    isAdded: (id = '') => added.has(id),
    /** Keeps the rows that this adds. They are there before the core has answered. */
    async keepAdded<T>(add: () => Promise<T>): Promise<T> {
      if (!rules) return add()
      const known = new Set(idsOf(tableId))
      const take = () =>
        keep(
          idsOf(tableId).filter((id) => !known.has(id)),
          'added',
        )
      const adding = add()
      take()
      const result = await adding
      take()
      return result
    },
    enter,
    /** A press chooses a row before it brings the keyboard. */
    choose(id: string) {
      row.current = id
      if (isHere.current) enter()
    },
    leave(home: Element) {
      isHere.current = false
      later(() => {
        // React does not hear of the keyboard that a closing menu brings back.
        isHere.current = home.contains(document.activeElement)
        // In another program's window one only looks something up.
        if (!isHere.current && document.hasFocus()) setState((now) => (now.written.size || now.added.size ? empty : now))
      })
    },
  }
}
