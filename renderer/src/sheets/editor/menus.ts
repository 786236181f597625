// The menus at the pointer: of cells, and of whole rows or columns.

import { deleteLines, type Line } from '../../../../shared/sheets/structure.ts'
import {
  buildContextRow,
  type ContextMenuItem,
  type EditorCommand,
  joinMenuGroups,
  type MenuAction,
  READ_ONLY_REASON,
} from '../../editorKit/index.ts'
import { insertLine, wholeLines } from './heads.ts'
import type { SheetSession } from './session.ts'

export function cellMenu(commands: ReadonlyMap<string, EditorCommand>): ContextMenuItem[] {
  const rows = (...ids: string[]) =>
    ids.flatMap((id) => {
      const command = commands.get(`sheet-${id}`)
      return command ? [buildContextRow(command)] : []
    })
  return joinMenuGroups([
    rows('cut', 'copy', 'paste'),
    rows('row-above', 'row-below', 'col-left', 'col-right'),
    rows('merge', 'cond-format', 'validation'),
    rows('save-snippet', 'ask-assist'),
    rows('delete', 'delete-row', 'delete-col'),
  ])
}

export function lineMenu(session: SheetSession, kind: Line, index: number): ContextMenuItem[] {
  const { sheet, selection, readOnly } = session
  const word = kind === 'row' ? 'row' : 'column'
  const [first, last] = kind === 'row' ? [selection.r0, selection.r1] : [selection.c0, selection.c1]
  const many = last - first + 1
  const count = kind === 'row' ? sheet.rows.length : sheet.columns.length
  const frozen = { rows: 0, cols: 0, ...sheet.freeze }
  const groups = kind === 'row' ? sheet.rowGroups : sheet.colGroups
  const own = groups?.find((group) => index >= group.start && index <= group.end)
  const field = kind === 'row' ? 'rowGroups' : 'colGroups'

  const insertAt = (at: number) => () => insertLine(session, kind, at, wholeLines(session, kind, at))
  const freeze = (lines: number) => () =>
    session.change((now) => ({ ...now, freeze: { ...frozen, ...(kind === 'row' ? { rows: lines } : { cols: lines }) } }))
  const remove = () => {
    session.changeBody(
      deleteLines(session.state.body, session.tab, kind, first, last, kind === 'row' ? session.filteredRows : undefined),
      wholeLines(session, kind, first),
    )
  }
  const setGroups = (next: typeof groups) => () => session.change((now) => ({ ...now, [field]: next }))

  const row = (label: string, icon: string, onClick: () => unknown, off?: string): MenuAction => {
    const hint = readOnly ? READ_ONLY_REASON : off
    return { label, icon, onClick, ...(hint && { disabled: true, hint }) }
  }
  const [before, after] = kind === 'row' ? ['Insert row above', 'Insert row below'] : ['Insert column left', 'Insert column right']
  return joinMenuGroups([
    [row(before, 'add', insertAt(index)), row(after, 'add', insertAt(index + 1))],
    [
      row(`Freeze up to this ${word}`, 'ac_unit', freeze(index + 1)),
      ...((kind === 'row' ? frozen.rows : frozen.cols) > 0 ? [row(`Unfreeze ${word}s`, 'close', freeze(0))] : []),
    ],
    [
      own
        ? row(`Ungroup ${word}s`, 'unfold_more', setGroups((groups ?? []).filter((group) => group !== own)))
        : row(
            `Group selected ${word}s`,
            'unfold_less',
            setGroups([...(groups ?? []), { start: first, end: last, collapsed: false }]),
            many < 2 ? `Select two or more ${word}s first` : undefined,
          ),
    ],
    [{ ...row(`Delete ${word}`, 'delete', remove, many >= count ? `A sheet keeps at least one ${word}` : undefined), danger: true }],
  ])
}
