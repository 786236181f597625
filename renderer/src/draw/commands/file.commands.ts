// What can be done with the drawing as a document, and the files that it becomes.
import { actionKeys, MENU } from '../../../../shared/commands.ts'
import { buildFileMenuItems, type EditorCommand } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { availabilityOf, type DrawCommand, type DrawMenu, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawExportFormat } from '../core/services.ts'

export const menus: readonly DrawMenu[] = [
  { path: 'file', label: 'File', order: 0 },
  { path: 'file/Export', label: 'Export', icon: 'download', order: 300 },
]

type FileCommands = NonNullable<ReturnType<typeof buildFileMenuItems>>
const hostCommand = (editor: DrawEditor, name: keyof FileCommands): EditorCommand | undefined =>
  buildFileMenuItems(editor.host.docOps(), 'draw')?.[name]

/** Not there in a snippet or another place where the drawing has no life of its own. */
function ofHost(name: keyof FileCommands, label: string, icon: string, order: number): DrawCommand {
  return {
    id: `file.${name}`,
    label,
    icon,
    menu: { path: 'file', order },
    ...availabilityOf(guardWhen((editor) => hostCommand(editor, name) !== undefined, 'This drawing belongs to what it is shown in.')),
    run: (editor) => hostCommand(editor, name)?.run(),
  }
}
function exportAs(format: DrawExportFormat, label: string, order: number): DrawCommand {
  const isKnown = guardWhen((editor) => !editor.get().compat.readOnly, 'This artwork was made in a newer OmbrixDraw — update to export it.')
  return {
    id: `file.export.${format}`,
    label,
    menu: { path: 'file/Export', order },
    ...availabilityOf(isKnown),
    run: (editor) =>
      editor.doc().artboards.length > 1 ? editor.set({ dialog: { id: 'export', props: { format } } }) : editor.host.exportAs(format),
  }
}

export const commands: readonly DrawCommand[] = [
  ofHost('newDocument', 'New artwork', 'note_add', 0),
  ofHost('makeCopy', 'Make a copy', 'file_copy', 1),
  ofHost('rename', 'Rename', 'edit', 100),
  ofHost('versionHistory', 'Version history', 'history', 101),
  ofHost('meeting', 'Meeting', 'videocam', 102),
  { ...ofHost('print', MENU.print.label, 'print', 301), windowKeys: actionKeys(MENU.print, api.platform) ?? [] },
  exportAs('png', 'PNG image', 0),
  exportAs('svg', 'SVG (vector)', 1),
  exportAs('pdf', 'PDF', 2),
  { ...ofHost('moveToTrash', 'Move to Trash', 'delete', 400), danger: true },
]
