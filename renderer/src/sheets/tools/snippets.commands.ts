// Blocks of cells that are kept to be used again.

import { parseRange } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { suggestCellsSnippetName } from '../../../../shared/snippets/summary.ts'
import { type EditorCommand, readOnlyGate, verbCommand } from '../../editorKit/index.ts'
import { openSaveSnippet, openSnippetsFor } from '../../snippets/index.ts'
import { commitEdit } from '../editor/editing.ts'
import type { CommandContext } from '../editor/parts.ts'
import type { Selection } from '../grid/types.ts'
import { growRangeToMerges } from './cells.ts'
import { buildCellsSnippetBody } from './cellsPayload.ts'

/** What of the selected cells a saved piece does not hold. */
export function cellsSnippetNotKeptNote(sheet: Sheet, selection: Selection): string | null {
  const { r0, c0, r1, c1 } = growRangeToMerges(sheet, selection)
  const hasRule = sheet.condRules?.some(({ range }) => {
    const rect = parseRange(range)
    return rect && rect.r1 <= r1 && rect.r2 >= r0 && rect.c1 <= c1 && rect.c2 >= c0
  })
  const isSet = (sizes: Readonly<Record<number, number>> | undefined, from: number, to: number) =>
    Object.keys(sizes ?? {}).some((key) => Number(key) >= from && Number(key) <= to)
  const items = [
    ...(hasRule ? ['conditional formatting'] : []),
    ...(isSet(sheet.colWidths, c0, c1) ? ['column widths'] : []),
    ...(isSet(sheet.rowHeights, r0, r1) ? ['row heights'] : []),
  ]
  const [first] = items
  if (!first) return null
  const list = items.length > 1 ? `${items.slice(0, -1).join(', ')} and ${items.at(-1)}` : first
  const verb = items.length === 1 && hasRule ? 'is' : 'are'
  return `${list.charAt(0).toUpperCase()}${list.slice(1)} ${verb} not saved with a snippet.`
}

export const commands = ({ session }: CommandContext): readonly EditorCommand[] => [
  verbCommand(
    'sheet-save-snippet',
    'saveAsSnippet',
    () => {
      commitEdit(session)
      const { sheet, selection } = session
      const body = buildCellsSnippetBody(sheet, selection)
      openSaveSnippet({
        body: body ?? { kind: 'sheet', rows: [] },
        ...(body && { suggestedName: suggestCellsSnippetName(body), notKept: cellsSnippetNotKeptNote(sheet, selection) }),
        onClosed: () => session.focus(),
      })
    },
    { group: 'Insert', keywords: 'reuse template range' },
  ),
  verbCommand(
    'sheet-insert-snippet',
    'insertSnippet',
    () => {
      commitEdit(session)
      openSnippetsFor(session, () => session.focus())
    },
    { group: 'Insert', keywords: 'saved reusable range template', ...readOnlyGate(session.readOnly) },
  ),
]
