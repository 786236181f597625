// What the menus and keys do with entries, on the screen and in the panel. Whatever does not work is said in one notice.

import { fileRefOf } from '../../../shared/interchange/fileDrag.ts'
import { officeDocType } from '../../../shared/officeFiles.ts'
import { isPersonalOrg } from '../../../shared/organisation.ts'
import type { FileEntry } from '../../../shared/records/file.ts'
import { shareNodeWithTeam } from '../focusLists/index.ts'
import { api } from '../lib/api/index.ts'
import { showNotice, useNoticeStore } from '../lib/notice/notices.ts'
import { isElsewhere } from '../lib/services/elsewhere.ts'
import { openDeskId } from '../lib/services/openDesk.ts'
import { openShareDialog } from '../lib/services/shareDialog.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { openWhenReady } from '../lib/view/openWhenReady.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { confirmTrashWidgetFile } from '../lib/widgetRemoval/removeWidgets.ts'
import { addEntriesFromFiles } from './drop/place.ts'
import { shareFolderLive } from './live/shareFolder.ts'
import { buildFileEntryMenu, type EntryMenuHandlers } from './menus.ts'
import { tellEntryElsewhere } from './showEntry.ts'
import { messageOf } from './store/browser.ts'
import { useFilesViewStore } from './store/filesView.ts'
import { isWidgetEntry } from './store/kinds.ts'
import { useStoredFileStore } from './store/storedFiles.ts'

/** For what a press starts: a failure is told, never lost. */
export const attempt = (work: Promise<unknown>, what = 'That did not work'): void =>
  void work.catch((error: unknown) => showNotice({ text: `${what}: ${messageOf(error)}`, icon: 'error' }))

export function openEntry(entry: FileEntry, openFolder: (id: string) => Promise<unknown>): void {
  if (entry.kind === 'folder' && isElsewhere(entry)) tellEntryElsewhere(entry)
  else if (entry.kind === 'folder') attempt(openFolder(entry.id))
  else if (entry.kind === 'doc') useViewStore.getState().goDocument(entry.docId)
  else void useStoredFileStore.getState().openLocal(entry.id)
}

export async function trashEntries(entries: readonly FileEntry[]): Promise<void> {
  const { removeMany, refresh, undo, recordShared } = useFilesViewStore.getState()
  for (const entry of entries) {
    if (entry.kind !== 'doc' || !isWidgetEntry(entry) || !(await confirmTrashWidgetFile(entry.docId))) continue
    const step = useUndoStore.getState().past.findLast(({ trashed }) => trashed?.includes(entry.docId))
    if (step) recordShared(step)
  }
  const others = entries.filter((entry) => !isWidgetEntry(entry))
  if (!others.length) return refresh()
  const ids = others.map(({ id }) => id)
  await removeMany(ids)
  const [first] = others
  const isOne = others.length === 1
  const isFiled = isOne && first?.kind === 'doc'
  const what = isOne ? `“${first?.name || 'Untitled'}”` : `${others.length} items`
  const text = isFiled ? `${what} taken out of its folder. The document stays.` : `${what} moved to Trash`
  const step = useFilesViewStore.getState().past.findLast(({ trashed }) => trashed === ids)
  const notice = { text, icon: isFiled ? 'folder_off' : 'delete', ...(step && { action: { label: 'Undo', run: () => undo(step) } }) }
  showNotice(notice, 8000)
  if (!step) return
  // Taken back by a key, it is no longer true.
  const stop = useFilesViewStore.subscribe(({ past }) => {
    if (past.includes(step)) return
    stop()
    useNoticeStore.getState().clear(notice)
  })
}

export const addToDesk = (entries: readonly FileEntry[]): void => {
  const taskId = openDeskId()
  if (taskId && entries.length) attempt(addEntriesFromFiles(entries.map(fileRefOf), { taskId }))
}

async function collaborate({ id, name }: FileEntry) {
  const { sessionToken } = useAccountStore.getState()
  // Its files are sent first.
  const ready = openWhenReady()
  const shared = sessionToken && (await shareFolderLive(id, name, sessionToken))
  if (!shared) return showNotice({ text: `“${name}” could not be shared live. Nothing was changed.`, icon: 'error' })
  if (shared.filesFailed) {
    const count = `${shared.filesFailed} ${shared.filesFailed === 1 ? 'file' : 'files'}`
    showNotice({ text: `${count} could not be uploaded. Others see the name only.`, icon: 'warning' }, 10_000)
  }
  ready(`“${name}” is shared live.`, () => useViewStore.getState().goLiveFolder(shared.liveId))
}

async function exportWidget(docId: string) {
  const answer = await api.widgetFiles.export(docId)
  if (!answer.ok && 'error' in answer) showNotice({ text: answer.error, icon: 'error' })
  else if (answer.ok) showNotice({ text: [`Saved as ${answer.path.split(/[/\\]/).at(-1)}`, answer.note].filter(Boolean).join('. ') }, 6000)
}

async function reveal({ id, name }: FileEntry) {
  if (!(await api.fileManager.reveal(id)).ok) showNotice({ text: `“${name}” is not on this device.`, icon: 'error' })
}

function share(entry: FileEntry) {
  if (entry.kind === 'doc') openShareDialog({ kind: 'document', id: entry.docId, title: entry.name })
  else openShareDialog({ kind: entry.kind === 'folder' ? 'docfolder' : 'file', id: entry.id, title: entry.name })
}

const teams = () => useOrgStore.getState().orgs.filter((org) => !isPersonalOrg(org))

export interface EntryMenuHost extends Pick<EntryMenuHandlers, 'rename' | 'tags' | 'showInFiles'> {
  openFolder: (id: string) => Promise<unknown>
  /** The whole selection when the entry belongs to it. */
  entries: readonly FileEntry[]
  /** The screen fills the window, so no desk is open beside it. */
  besideDesk: boolean
}

export function entryMenu(entry: FileEntry, { openFolder, entries, besideDesk, ...host }: EntryMenuHost) {
  const context = {
    signedIn: !!useAccountStore.getState().sessionToken,
    mayShareWithTeam: isPersonalOrg(useOrgStore.getState().activeOrgId) && teams().length > 0,
    platform: api.platform,
    ...(besideDesk && openDeskId() && { toDesk: entries.length }),
  }
  return buildFileEntryMenu(entry, context, {
    ...host,
    open: () => openEntry(entry, openFolder),
    ...(entry.kind === 'file' &&
      officeDocType(entry.name) && { openOutside: () => void useStoredFileStore.getState().openOutside(entry.id) }),
    addToDesk: () => addToDesk(entries),
    exportWidget: () => entry.kind === 'doc' && attempt(exportWidget(entry.docId), 'The export did not work'),
    reveal: () => attempt(reveal(entry)),
    collaborate: () => attempt(collaborate(entry), 'Sharing did not work'),
    share: () => share(entry),
    shareWithTeam: () =>
      attempt(
        shareNodeWithTeam({
          name: entry.name,
          kindLabel: entry.kind === 'folder' ? 'folder and its contents' : 'file',
          sharedOrgs: teams(),
          move: (orgId, groupId) => useFilesViewStore.getState().moveToOrg(entry.id, orgId, groupId),
        }),
        'Sharing did not work',
      ),
    remove: () => attempt(trashEntries(entries), 'Not everything went to the Trash'),
  })
}
