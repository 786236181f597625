// What the grid shows of the open workbook.
import { useMemo } from 'react'
import { Painter } from '../grid/painter.ts'
import { pointedRange } from './editing.ts'
import { selectionOf, sheetOf, useSheet, useSheetSession } from './session.ts'

export function useGridState() {
  const session = useSheetSession()
  const tab = useSheet(({ body }) => sheetOf(body))
  const results = useSheet((state) => state.results)
  const search = useSheet((state) => state.search)
  const drag = useSheet((state) => state.headerDrag)
  const point = useSheet((state) => state.point)
  // biome-ignore lint/correctness/useExhaustiveDependencies: other results are painted anew
  const painter = useMemo(() => new Painter(session.calculator, session.tab, tab, search), [session, tab, results, search])
  return {
    tab,
    painter,
    rows: useSheet(() => session.rows),
    columns: useSheet(() => session.columns),
    selection: useSheet(selectionOf),
    active: useSheet((state) => state.active),
    edit: useSheet((state) => state.edit),
    editText: useSheet((state) => state.editText),
    /** What to bring into view; a new object asks again. */
    reveal: useSheet((state) => state.reveal),
    fillPreview: useSheet((state) => state.fillPreview),
    /** What a formula being typed points at. */
    pointed: pointedRange(point),
    /** Where a row or column that is being moved would go. */
    headerOver: drag?.moved ? drag : null,
  }
}
