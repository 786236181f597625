// The commands of a sheet. They read the open workbook when they are asked, so that the registry is made once and menus, strips and
// rail stay the same while the selection moves.
import { MENU } from '../../../../shared/commands.ts'
import { NUMBER_FORMAT_PRESETS } from '../../../../shared/sheets/presets.ts'
import { commandRegistry, type EditorCommand, READ_ONLY_REASON, readOnlyGate, verbCommand } from '../../editorKit/index.ts'
import type { SheetActions } from './actions.ts'

export interface CellsCommandsInput {
  a: SheetActions
  readOnly: boolean
  importFile: () => unknown
  exportFile: (format: 'xlsx' | 'csv') => unknown
  exportPdf?: (() => unknown) | undefined
  shortcuts: () => unknown
  /** From the files that add commands. */
  more?: readonly EditorCommand[]
}

const MORE_WORDS = {
  merge: ['Merge the selected cells', 'Unmerge cells'],
  filter: ['Create a filter', 'Remove filter'],
} as const

export function buildCellsCommands(input: CellsCommandsInput): ReadonlyMap<string, EditorCommand> {
  const { a, readOnly, more = [] } = input
  const gate = readOnlyGate(readOnly)
  const history = (can: () => boolean, why: string) => ({
    enabled: () => !readOnly && can(),
    reason: () => (readOnly ? READ_ONLY_REASON : can() ? undefined : why),
  })
  type Extra = Partial<Omit<EditorCommand, 'id' | 'label' | 'run'>>
  const gated = (id: string, label: string, group: string, run: () => unknown, extra: Extra = {}): EditorCommand => ({
    id,
    label,
    group,
    run,
    ...gate,
    ...extra,
  })
  const toggled = (field: 'bold' | 'italic' | 'underline', label: string, key: string, keywords?: string) =>
    gated(`sheet-${field}`, label, 'Format', () => a.format({ [field]: !a.activeFormat?.[field] }), {
      keys: ['mod', key],
      icon: `format_${field === 'underline' ? 'underlined' : field}`,
      ...(keywords && { keywords }),
      checked: () => a.activeFormat?.[field] === true,
    })
  const aligned = (align: 'left' | 'center' | 'right', word: string) =>
    gated(`sheet-align-${align}`, `Align ${word.toLowerCase()}`, 'Align', () => a.format({ align }), {
      shortLabel: word,
      icon: `format_align_${align}`,
      ...(align === 'center' && { keywords: 'center' }),
      checked: () => (a.activeFormat?.align ?? 'left') === align,
    })
  const inserted = (id: string, label: string, icon: string, run: () => unknown) =>
    gated(id, `Insert ${label.toLowerCase()}`, 'Insert', run, { shortLabel: label, icon })
  const always = { enabled: () => true }

  const own: EditorCommand[] = [
    verbCommand('sheet-undo', 'undo', a.undo, { group: 'Edit', icon: 'undo', ...history(() => a.canUndo, 'Nothing to undo.') }),
    verbCommand('sheet-redo', 'redo', a.redo, { group: 'Edit', icon: 'redo', ...history(() => a.canRedo, 'Nothing to redo.') }),
    verbCommand('sheet-cut', 'cut', a.cut, { group: 'Edit', ...gate }),
    verbCommand('sheet-copy', 'copy', a.copy, { group: 'Edit', ...always }),
    verbCommand('sheet-paste', 'paste', a.paste, { group: 'Edit', ...gate }),
    verbCommand('sheet-delete', 'delete', a.deleteSelection, {
      group: 'Edit',
      icon: 'backspace',
      keywords: 'clear empty cells',
      ...gate,
    }),
    verbCommand('sheet-select-all', 'selectAll', a.selectAll, { group: 'Edit', keywords: 'every used cell', ...always }),
    verbCommand('sheet-find', 'find', a.find, { group: 'Edit', icon: 'search', keywords: 'search', ...always }),
    verbCommand('sheet-find-replace', 'findAndReplace', a.findAndReplace, {
      group: 'Edit',
      icon: 'find_replace',
      keywords: 'search replace',
      ...gate,
    }),
    toggled('bold', 'Bold', 'b', 'strong'),
    toggled('italic', 'Italic', 'i', 'emphasis'),
    toggled('underline', 'Underline', 'u'),
    aligned('left', 'Left'),
    aligned('center', 'Centre'),
    aligned('right', 'Right'),
    ...NUMBER_FORMAT_PRESETS.map(({ id, label, barLabel, format }) =>
      gated(id, label, 'Format', () => a.numberFormat(format), {
        shortLabel: barLabel,
        keywords: 'number format cells',
        checked: () => (a.activeFormat?.numFmt?.kind ?? 'general') === format.kind,
      }),
    ),
    {
      id: 'sheet-merge',
      get label() {
        return MORE_WORDS.merge[a.isMerged ? 1 : 0]
      },
      get icon() {
        return a.isMerged ? 'call_split' : 'call_merge'
      },
      group: 'Format',
      keywords: 'merge unmerge span combine',
      ...gate,
      checked: () => a.isMerged,
      run: a.mergeCells,
    },
    gated('sheet-cond-format', 'Conditional formatting', 'Format', a.conditionalFormat, {
      barLabel: 'Conditional formatting for the selection',
      icon: 'palette',
      keywords: 'rules colour scale highlight',
    }),
    verbCommand(
      'sheet-clear-format',
      'clearFormatting',
      () => a.format({ bold: undefined, italic: undefined, underline: undefined, numFmt: undefined }),
      { group: 'Format', keywords: 'remove strip reset', ...gate },
    ),
    inserted('sheet-row-above', 'Row above', 'add_row_above', a.insertRowAbove),
    inserted('sheet-row-below', 'Row below', 'add_row_below', a.insertRowBelow),
    inserted('sheet-col-left', 'Column left', 'add_column_left', a.insertColLeft),
    inserted('sheet-col-right', 'Column right', 'add_column_right', a.insertColRight),
    gated('sheet-delete-row', 'Delete row', 'Insert', a.deleteRow, { icon: 'delete' }),
    gated('sheet-delete-col', 'Delete column', 'Insert', a.deleteCol, { icon: 'delete_sweep' }),
    gated('sheet-pivot', 'Pivot table', 'Insert', a.insertPivot, {
      barLabel: 'Pivot table from the selection',
      icon: 'pivot_table_chart',
      keywords: 'summarise group',
    }),
    gated('sheet-sparkline', 'Sparkline', 'Insert', a.insertSparkline, {
      barLabel: 'Sparkline of the selection, into the next cell',
      icon: 'show_chart',
      keywords: 'inline chart trend',
    }),
    gated('sheet-lookup', 'Insert a lookup (XLOOKUP)', 'Insert', a.insertLookup, {
      barLabel: 'Insert a lookup (XLOOKUP) into the active cell',
      icon: 'search',
      keywords: 'xlookup vlookup match',
    }),
    gated('sheet-add-sheet', 'Add a sheet', 'Insert', a.addSheet, { shortLabel: 'Sheet', icon: 'add', keywords: 'tab new' }),
    {
      id: 'sheet-named-ranges',
      label: 'Named ranges',
      group: 'Data',
      icon: 'label',
      keywords: 'name reference',
      ...always,
      run: a.namedRanges,
    },
    gated('sheet-sort-asc', 'Sort sheet A → Z', 'Data', () => a.sort('asc'), {
      barLabel: 'Sort ascending',
      icon: 'arrow_upward',
      keywords: 'sort ascending',
    }),
    gated('sheet-sort-desc', 'Sort sheet Z → A', 'Data', () => a.sort('desc'), {
      barLabel: 'Sort descending',
      icon: 'arrow_downward',
      keywords: 'sort descending',
    }),
    {
      id: 'sheet-filter',
      get label() {
        return MORE_WORDS.filter[a.filterActive ? 1 : 0]
      },
      get barLabel() {
        return a.filterActive ? 'Remove the filter (funnels on the headers)' : 'Create a filter (funnels on the headers)'
      },
      group: 'Data',
      icon: 'filter_alt',
      keywords: 'filter funnel headers',
      ...gate,
      checked: () => a.filterActive,
      run: a.toggleFilter,
    },
    gated('sheet-validation', 'Data validation', 'Data', a.dataValidation, {
      barLabel: 'Data validation for the selection',
      icon: 'rule',
      keywords: 'rules allowed values dropdown',
    }),
    gated('sheet-query', 'Query — shape data with refreshable transform steps', 'Data', a.query, {
      icon: 'account_tree',
      keywords: 'transform steps refresh',
    }),
    gated('sheet-macros', 'Macros — automate the sheet with a script', 'Tools', a.macros, { icon: 'code', keywords: 'script automate' }),
    gated('sheet-page-setup', 'Page setup…', 'File', a.pageSetup, {
      icon: 'print',
      keywords: 'print area gridlines repeat rows header paper page',
    }),
    gated('sheet-import', 'Import (.xlsx / .csv)', 'File', input.importFile, {
      barLabel: 'Import .xlsx / .csv',
      icon: 'upload_file',
      keywords: 'open excel csv',
    }),
    {
      id: 'sheet-export-xlsx',
      label: 'Download Excel (.xlsx)…',
      shortLabel: 'Microsoft Excel (.xlsx)',
      barLabel: 'Export .xlsx',
      group: 'File',
      icon: 'table_chart',
      keywords: 'save export excel xlsx',
      ...always,
      run: () => input.exportFile('xlsx'),
    },
    {
      id: 'sheet-export-csv',
      label: 'Download CSV (.csv)…',
      shortLabel: 'Comma-separated values (.csv)',
      barLabel: 'Export .csv',
      group: 'File',
      icon: 'description',
      keywords: 'save export csv',
      ...always,
      run: () => input.exportFile('csv'),
    },
    ...(input.exportPdf
      ? [
          {
            id: 'sheet-export-pdf',
            label: 'Download PDF…',
            shortLabel: 'PDF document (.pdf)',
            group: 'File',
            icon: 'picture_as_pdf',
            keywords: 'save export pdf print',
            ...always,
            run: input.exportPdf,
          },
        ]
      : []),
    verbCommand('sheet-shortcuts', 'keyboardShortcuts', input.shortcuts, { group: 'Help', icon: 'keyboard', ...always }),
  ]
  return commandRegistry('buildCellsCommands', [...own, ...more])
}

export const DOWNLOAD = MENU.download.label
