// The menus of an entry and of a folder's empty space, for the screen and the panel alike.
import { MENU } from '../../../shared/commands.ts'
import type { FileEntry } from '../../../shared/records/file.ts'
import { type ContextMenuItem, joinMenuGroups, type MenuAction } from '../lib/menu/items.ts'
import { undoKeyIntent } from '../lib/undo/undoKeys.ts'
import { isWritten } from '../lib/widgetFrame/bodyHelpers.ts'
import { isWidgetEntry } from './store/kinds.ts'

export interface EntryMenuContext {
  signedIn: boolean
  mayShareWithTeam: boolean
  /** How many entries the desk would get; absent while none is open. */
  toDesk?: number
  platform: string
}
export interface EntryMenuHandlers {
  open: () => unknown
  /** For files that open in an editor here. */
  openOutside?: () => unknown
  addToDesk: () => unknown
  /** Only where the screen is not what shows the entry already. */
  showInFiles?: () => unknown
  rename: () => unknown
  tags: () => unknown
  exportWidget: () => unknown
  reveal: () => unknown
  collaborate: () => unknown
  share: () => unknown
  shareWithTeam: () => unknown
  remove: () => unknown
}

const REVEAL: Readonly<Record<string, string>> = { darwin: 'Show in Finder', win32: 'Show in File Explorer' }
const when = (shown: boolean, item: MenuAction): MenuAction[] => (shown ? [item] : [])

export function buildFileEntryMenu(entry: FileEntry, context: EntryMenuContext, on: EntryMenuHandlers): ContextMenuItem[] {
  const { signedIn, mayShareWithTeam, toDesk = 0, platform } = context
  const isWidget = isWidgetEntry(entry)
  const isDocument = entry.kind === 'doc' && !isWidget
  const add = toDesk > 1 ? `Add ${toDesk} items to this desk` : MENU.addToThisDesk.label
  return joinMenuGroups([
    [
      { label: MENU.open.label, icon: 'open_in_new', onClick: on.open },
      ...(on.openOutside ? [{ label: 'Open with another program', icon: 'launch', onClick: on.openOutside }] : []),
      ...when(toDesk > 0, { label: add, icon: 'add_to_queue', onClick: on.addToDesk }),
      ...when(!!on.showInFiles, { label: 'Show in Files', icon: 'open_in_full', onClick: on.showInFiles }),
      { label: MENU.rename.label, icon: 'edit', onClick: on.rename },
      { label: 'Tags…', icon: 'sell', onClick: on.tags },
      ...when(isWidget, { label: 'Export to a file…', icon: 'ios_share', onClick: on.exportWidget }),
      ...when(entry.kind === 'file', { label: REVEAL[platform] ?? 'Show in file manager', icon: 'folder_open', onClick: on.reveal }),
      ...when(entry.kind === 'folder', {
        label: 'Collaborate live',
        icon: 'group',
        onClick: on.collaborate,
        ...(!signedIn && { disabled: true, hint: 'Sign in to collaborate live' }),
      }),
    ],
    [
      ...when(!isWidget, { label: MENU.share.label, icon: 'link', onClick: on.share }),
      ...when(mayShareWithTeam && entry.kind !== 'doc', { label: MENU.shareWithTeam.label, icon: 'group_add', onClick: on.shareWithTeam }),
    ],
    [
      isDocument
        ? { label: 'Remove from folder', icon: 'folder_off', danger: true, onClick: on.remove }
        : { label: MENU.moveToTrash.label, icon: 'delete', danger: true, onClick: on.remove },
    ],
  ])
}

export interface BackgroundMenuHandlers {
  newFolder: () => unknown
  addFiles: () => unknown
  importFolder?: () => unknown
  addDocument?: () => unknown
  selectAll?: () => unknown
}

export function buildFilesBackgroundMenu({
  newFolder,
  addFiles,
  importFolder,
  addDocument,
  selectAll,
}: BackgroundMenuHandlers): ContextMenuItem[] {
  return joinMenuGroups([
    [
      { label: 'New folder', icon: 'create_new_folder', onClick: newFolder },
      { label: 'Add files…', icon: 'upload_file', onClick: addFiles },
      ...when(!!importFolder, { label: 'Import folder…', icon: 'drive_folder_upload', onClick: importFolder }),
      ...when(!!addDocument, { label: 'Add document…', icon: 'post_add', onClick: addDocument }),
    ],
    when(!!selectAll, { label: MENU.selectAll.label, icon: 'select_all', onClick: selectAll }),
  ])
}

interface UndoKeySurroundings {
  root: Element | null
  focused: Element | null
  /** The screen is all the window shows, not a tile among others. */
  fullScreen: boolean
}

/** Typing keeps its own undo; elsewhere the keys count only for what has the focus. */
export function filesUndoKeyIntent(event: KeyboardEvent, { root, focused, fullScreen }: UndoKeySurroundings): 'undo' | 'redo' | null {
  if (event.defaultPrevented || isWritten(focused)) return null
  const isFree = !focused || focused === focused.ownerDocument.body
  return (isFree ? fullScreen : root?.contains(focused)) ? undoKeyIntent(event) : null
}
