// The commands of the File menu that every editor has in common.
import type { DocumentActions } from '../../lib/documents/actions.ts'
import { type EditorCommand, verbCommand } from './commands.ts'

export type OfficeApp = 'doc' | 'sheet' | 'slides' | 'map' | 'design' | 'draw'

const NEW: Readonly<Record<OfficeApp, string>> = {
  doc: 'New document',
  sheet: 'New spreadsheet',
  slides: 'New deck',
  map: 'New diagram',
  design: 'New design',
  draw: 'New artwork',
}

export interface FileMenuCommands {
  newDocument: EditorCommand
  makeCopy: EditorCommand
  rename: EditorCommand
  versionHistory: EditorCommand
  meeting?: EditorCommand
  moveToTrash: EditorCommand
  print?: EditorCommand
}

/** Null for a document without a life of its own. */
export function buildFileMenuItems(actions: DocumentActions | undefined, app: OfficeApp): FileMenuCommands | null {
  if (!actions) return null
  const { startMeeting, print } = actions
  return {
    newDocument: { id: 'file.new', label: NEW[app] ?? 'New', icon: 'note_add', run: () => actions.newDocument() },
    makeCopy: verbCommand('file.copy', 'makeCopy', () => actions.makeCopy(), { icon: 'file_copy' }),
    rename: verbCommand('file.rename', 'rename', () => actions.rename(), { icon: 'edit' }),
    versionHistory: verbCommand('file.history', 'versionHistory', () => actions.openHistory(), { icon: 'history' }),
    ...(startMeeting && { meeting: verbCommand('document.meeting', 'meeting', () => startMeeting(), { icon: 'videocam' }) }),
    moveToTrash: verbCommand('file.trash', 'moveToTrash', () => actions.moveToTrash(), { danger: true }),
    ...(print && { print: verbCommand('file.print', 'print', () => print(), { icon: 'print' }) }),
  }
}
