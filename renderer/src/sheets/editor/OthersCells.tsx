// The cells that the others have selected.
import { OtherMark } from '../../editorKit/index.ts'
import { useLiveMarks } from '../../lib/documents/liveEditing.ts'
import { COLUMN_HEADER, ROW_HEADER } from '../grid/axis.ts'
import { useSheet, useSheetSession } from './session.ts'

export function OthersCells() {
  const session = useSheetSession()
  const others = useLiveMarks(session.people)
  const rows = useSheet(() => session.rows)
  const columns = useSheet(() => session.columns)
  return others.map((person) => {
    const [r = -1, c = -1] = (person.place?.items ?? []).map(Number)
    if (person.place?.page !== session.sheet.id || !(r >= 0 && r < rows.count && c >= 0 && c < columns.count)) return null
    const box = {
      x: ROW_HEADER + columns.start(c),
      y: COLUMN_HEADER + rows.start(r),
      w: columns.start(c + 1) - columns.start(c),
      h: rows.start(r + 1) - rows.start(r),
    }
    return <OtherMark key={person.id} person={person} box={box} />
  })
}
