// Files that the user has opened from the system. Those of the workspace's own format: a copy comes into Files and to the open desk.
// Those of office programs open in their editor.
import type { OpenedFile } from '../../../../bridge/families/ombrixFiles.ts'
import { api } from '../../lib/api/index.ts'
import { openOfficeFile } from '../../lib/documents/officeFiles.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import type { DocumentDragPayload } from '../../lib/services/dragTypes.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { placeDocumentOnDesk } from '../../lib/services/placeDocument.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

const ended = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`)
const reasonOf = (error: unknown, otherwise: string) => ended((error instanceof Error && error.message) || otherwise)

async function takeIn(file: Exclude<OpenedFile, { path: string }>): Promise<DocumentDragPayload> {
  if ('error' in file) throw new Error(file.error)
  const answer = await api.widgetFiles.import({ text: file.text })
  if (!answer.ok) throw new Error('error' in answer ? answer.error : 'It is not a Ombrix file.')
  if ('document' in answer) {
    const { id, docType, title } = answer.document
    return { documentId: id, docType, title: title || file.name }
  }
  return { documentId: answer.file.id, docType: 'widget', title: answer.file.title || file.name }
}

export async function openSystemFiles(files: readonly OpenedFile[]): Promise<void> {
  if (!files.length) return
  const taken: DocumentDragPayload[] = []
  const problems: string[] = []
  for (const file of files) {
    if ('path' in file) {
      // It says itself what became of it.
      await openOfficeFile({ path: file.path })
      continue
    }
    try {
      taken.push(await takeIn(file))
    } catch (error) {
      problems.push(`“${file.name}” could not be opened: ${reasonOf(error, 'It could not be brought in.')}`)
    }
  }
  if (!taken.length && !problems.length) return
  const desk = openDeskId()
  let missing = 0
  for (const item of desk ? taken : []) {
    await placeDocumentOnDesk(item, desk as string).catch((error) => {
      console.error('[files] not placed:', error)
      missing++
    })
  }
  const last = taken.at(-1)
  if (last && !desk) useViewStore.getState().goDocument(last.documentId)

  const copies = taken.length === 1 ? 'A copy is in Files' : 'Copies are in Files'
  const where = !desk
    ? '.'
    : !missing
      ? ' and on this desk.'
      : taken.length === 1
        ? '; it could not be put on this desk.'
        : `; ${missing} could not be put on this desk.`
  const opened = last && [taken.length === 1 ? `Opened “${last.title}”.` : `Opened ${taken.length} Ombrix files.`, copies + where]
  const icon = !last ? 'error' : problems.length || missing ? 'warning' : 'check_circle'
  showNotice({ text: [...(opened ?? []), ...problems].join(' '), icon }, 9000)
}

let running = false
let again = false
/** One pass at a time; what arrives meanwhile gets one more. */
export async function takeOpenedFiles(): Promise<void> {
  if (running) {
    again = true
    return
  }
  running = true
  try {
    do {
      again = false
      for (let files = await api.ombrixFiles.takeOpened(); files.length; files = await api.ombrixFiles.takeOpened()) {
        await openSystemFiles(files)
        await useDocumentsStore.getState().refresh()
      }
    } while (again)
  } catch (error) {
    showNotice({ text: `A file could not be opened: ${reasonOf(error, 'Something went wrong.')}`, icon: 'error' }, 12_000)
  } finally {
    running = false
  }
}
