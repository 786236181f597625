// Finding and replacing in the open tab: the texts of its cells as they were typed, without the rows and columns that are hidden.
import { useCallback, useMemo } from 'react'
import type { SearchOptions } from '../../../../shared/findText.ts'
import { type FindMatch, type FindRecord, FindReplacePanel } from '../../editorKit/index.ts'
import type { Cell } from '../grid/types.ts'
import { writeArea } from '../tools/cells.ts'
import { settledAmount } from './editing.ts'
import { sheetOf, useSheet, useSheetSession } from './session.ts'

const placeOf = ({ key }: FindRecord | FindMatch): Cell => {
  const [r = 0, c = 0] = key.split(' ').map(Number)
  return { r, c }
}

export function SheetFind() {
  const find = useSheet((state) => state.find)
  return find && <Panel find={find} />
}

function Panel({ find }: { find: { replace: boolean } }) {
  const session = useSheetSession()
  const sheet = useSheet(({ body }) => sheetOf(body))
  const rows = useSheet(() => session.rows)
  const columns = useSheet(() => session.columns)
  const records = useMemo(() => {
    const all: FindRecord[] = []
    sheet.rows.forEach((row, r) => {
      if (rows.hidden.has(r)) return
      row.forEach((text, c) => {
        if (text !== '' && !columns.hidden.has(c)) all.push({ key: `${r} ${c}`, text })
      })
    })
    return all
  }, [sheet.rows, rows.hidden, columns.hidden])

  const onSearch = useCallback(
    (query: string, options: SearchOptions) => session.store.setState({ search: query ? { query, options } : null }),
    [session],
  )
  const replace = (changed: readonly FindRecord[]) => {
    const texts = new Map(changed.map((record) => [record.key, record.text]))
    const places = changed.map(placeOf)
    const most = (of: (place: Cell) => number) => places.reduce((last, place) => Math.max(last, of(place)), 0)
    const area = { r0: 0, c0: 0, r1: most(({ r }) => r), c1: most(({ c }) => c) }
    session.change((now) =>
      writeArea(now, area, (r, c) => {
        const text = texts.get(`${r} ${c}`)
        return text && settledAmount(now, { r, c, typed: false, before: now.rows[r]?.[c] ?? '' }, text)
      }),
    )
  }
  return (
    <FindReplacePanel
      records={records}
      scope="Find in this sheet"
      replace={find.replace}
      asked={find}
      onGo={(match) => session.select(placeOf(match))}
      onSearch={onSearch}
      {...(!session.readOnly && { onReplace: replace })}
      onClose={() => {
        session.store.setState({ find: null, search: null })
        session.focus()
      }}
    />
  )
}
