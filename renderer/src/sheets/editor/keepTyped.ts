// What stands in an open cell is no step of the sheet yet, but it is stored with it: it would be lost with the power, and a long text is
// written there for minutes.
import type { SheetBody } from '../../../../shared/sheets/body.ts'
import { setCell } from '../tools/cells.ts'
import { settledAmount } from './editing.ts'
import type { SheetSession } from './session.ts'

function withTyped({ state }: SheetSession): SheetBody {
  const { body, edit, editText } = state
  const at = edit?.home ?? body.activeSheet
  const sheet = body.sheets[at]
  if (!edit || !sheet) return body
  // Whoever opens it next knows nothing of the region where "1.250" was typed.
  return { ...body, sheets: body.sheets.with(at, setCell(sheet, edit.r, edit.c, settledAmount(sheet, edit, editText))) }
}

/** `store` gets what reads the body, which is put together only when it is written. */
export function keepTyped(session: SheetSession, store: (read: () => SheetBody) => void): () => void {
  let isAhead = false
  return session.store.subscribe((now, before) => {
    if (session.readOnly) return
    const isTyping = now.edit !== null && (before.edit ? now.editText !== before.editText : now.edit.typed)
    // An edit that is called off leaves the cell as it was, in the stored sheet too.
    if (isTyping || (isAhead && !now.edit)) store(() => withTyped(session))
    isAhead = now.edit !== null && (isAhead || isTyping)
  })
}
