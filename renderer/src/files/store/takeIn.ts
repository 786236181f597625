// Files that come from outside the window. The core copies them from where they lie; only what was made in the page travels as bytes.
import { hasWidgetFileExtension } from '../../../../shared/widgetFileTypes.ts'
import { api } from '../../lib/api/index.ts'
import { pathsOf } from '../../lib/link/files.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { messageOf } from './browser.ts'
import { tellFolderImport, useFilesViewStore } from './filesView.ts'

export interface LooseFile {
  name: string
  mimeType: string
  bytes: () => Promise<Uint8Array>
}
export const looseFile = (file: File): LooseFile => ({
  name: file.name,
  mimeType: file.type,
  bytes: async () => new Uint8Array(await file.arrayBuffer()),
})

/** Takes them into the folder, whole folders too. One that fails does not keep the others out, and is named. */
export async function takeFilesIn(files: readonly File[], parent: string | null): Promise<void> {
  const paths: readonly (string | null)[] = await pathsOf(files).catch(() => files.map(() => null))
  const onDisk = paths.filter((path): path is string => path !== null)
  const ids: string[] = []
  const failed: { name: string; reason: string }[] = []
  if (onDisk.length) {
    try {
      const taken = await api.fileManager.takeIn(onDisk, parent)
      ids.push(...taken.entryIds)
      failed.push(...taken.failed)
      if (taken.folders) tellFolderImport(taken)
    } catch (error) {
      failed.push({ name: 'The files', reason: messageOf(error) })
    }
  }
  await takeBytesIn(files.filter((_, at) => paths[at] === null).map(looseFile), parent, { ids, failed })
}

/** `before`: what the same drop has brought already. */
export async function takeBytesIn(
  files: readonly LooseFile[],
  parent: string | null,
  before: Outcome = { ids: [], failed: [] },
): Promise<void> {
  const { ids, failed } = before
  for (const { name, mimeType, bytes } of files) {
    try {
      const buffer = await bytes()
      ids.push(
        (await importOwnFile(name, buffer, parent)) ??
          (await api.files.ingestBuffer({ buffer, originalName: name, mimeType, parentId: parent })).id,
      )
    } catch (error) {
      failed.push({ name, reason: messageOf(error) })
    }
  }
  const store = useFilesViewStore.getState()
  store.recordAdded(ids.filter(Boolean), 'Add files')
  scheduleChangeNotice()
  await store.refresh()
  tellFailed(failed)
}

interface Outcome {
  ids: string[]
  failed: { name: string; reason: string }[]
}

/** A file that holds a work widget or document becomes one again. */
async function importOwnFile(name: string, buffer: Uint8Array, parentId: string | null): Promise<string | null> {
  if (!hasWidgetFileExtension(name)) return null
  const answer = await api.widgetFiles.import({ text: new TextDecoder().decode(buffer), parentId })
  if (!answer.ok) return null
  const id = 'document' in answer ? answer.document.id : answer.file.id
  return (await api.fileManager.locateDocument(id))?.entryId ?? ''
}

export function tellFailed(failed: readonly { name: string; reason: string }[]) {
  const [first] = failed
  if (!first) return
  const more = failed.length > 1 ? ` ${failed.length - 1} more were not added either.` : ''
  showNotice({ text: `“${first.name}” was not added: ${first.reason}${more}`, icon: 'warning' }, 10_000)
}
