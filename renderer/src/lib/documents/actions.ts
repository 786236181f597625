// What can be done with a document as a whole, from the File menu of every editor.

import type { DocType } from '../../../../shared/records/document.ts'
import type { HeadingStyles } from '../../../../shared/writing/headingStyles.ts'
import type { DocPageSetup } from '../../../../shared/writing/pageSetup.ts'
import { api } from '../api/index.ts'
import { settleDocument } from '../documentSaver/documentSaver.ts'
import { typeIntoNext } from '../earlyKeys.ts'
import { showNotice } from '../notice/notices.ts'
import { askForName, askToConfirm } from '../prompt/prompts.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { noteMadeHere } from '../stores/madeHere.ts'
import { useDocHistoryStore } from './history.ts'
import { makeAndOpen } from './makeAndOpen.ts'

/** What an editor hands to the printer. */
export type PrintRequest = { title: string } & (
  | { app: 'write'; html: string; page?: DocPageSetup; headingStyles?: HeadingStyles }
  | { app: 'deck'; body: object }
  | { app: 'design'; design: object }
  | { app: 'diagram'; map: object }
  | { app: 'draw'; draw: object }
  | { app: 'cells'; sheet: object; paper: 'a4' | 'letter' }
)

export interface DocumentActions {
  readonly id: string
  title(): string
  newDocument(seed?: { title: string; body: unknown }): Promise<void>
  makeCopy(body?: unknown): Promise<void>
  rename(): Promise<void>
  openHistory(): void
  startMeeting?: () => Promise<void>
  moveToTrash(): Promise<void>
  print?: () => Promise<void>
  exportPdf?: () => Promise<void>
}

export interface DocumentActionsOptions {
  id: string
  docType: DocType
  title: () => string
  onOpen: (documentId: string) => unknown
  onTrashed: () => unknown
  onRenamed?: (title: string) => unknown
}

const NOUNS: Partial<Record<DocType, string>> = {
  sheet: 'spreadsheet',
  slides: 'deck',
  map: 'diagram',
  design: 'design',
  draw: 'artwork',
}
export const nounOf = (docType: DocType): string => NOUNS[docType] ?? 'document'

type ReadPrint = () => PrintRequest | null | Promise<PrintRequest>
const printers = new Map<string, ReadPrint>()

/** The open editor of a document says what its print looks like; null while it cannot yet. */
export function providePrintRequest(documentId: string, read: ReadPrint): () => void {
  printers.set(documentId, read)
  return () => {
    if (printers.get(documentId) === read) printers.delete(documentId)
  }
}

let startMeeting: ((about: { docType: DocType; id: string; title: string }) => Promise<void>) | undefined
/** Given by the meetings while they are there. */
export function provideDocumentMeetings(start: typeof startMeeting) {
  startMeeting = start
}

async function attempt(what: string, run: () => Promise<unknown>): Promise<void> {
  try {
    await run()
  } catch (error) {
    console.error(`[documents] could not ${what}`, error)
    showNotice({ text: `Could not ${what}. Nothing has changed.`, icon: 'warning' }, 8000)
  }
}

/** A cancelled dialog says nothing. */
function tellAnswer(answer: unknown) {
  const { path, error, shown } = (answer ?? {}) as { path?: string; error?: string; shown?: true }
  if (error) showNotice({ text: error, icon: 'warning' }, 8000)
  else if (path) showNotice({ text: `Saved ${path}` }, 8000)
  else if (shown) showNotice({ text: 'The pages are open in your PDF program. Print them from there.', icon: 'print' }, 12_000)
}

/** Decks and spreadsheets make their PDF of what they would print. */
async function savePdf(request: PrintRequest): Promise<unknown> {
  const { title } = request
  if (request.app === 'deck') return api.slides.export({ title, body: request.body, format: 'pdf' })
  return request.app === 'cells' ? api.print.sheetPdf({ title, sheet: request.sheet, paper: request.paper }) : null
}

export function createDocumentActions(options: DocumentActionsOptions): DocumentActions {
  const { id, docType, onOpen, onTrashed, onRenamed } = options
  const noun = nounOf(docType)
  const shownTitle = () => options.title().trim() || `Untitled ${noun}`
  const store = () => useDocumentsStore.getState()

  const open = async (draft: { title: string; body: unknown }) => {
    const created = await api.documents.create({ docType, ...draft })
    await store().refresh()
    if (docType === 'doc') noteMadeHere(created.id)
    await onOpen(created.id)
  }
  const requestOf = async () => {
    const request = await printers.get(id)?.()
    if (!request) showNotice({ text: `This ${noun} is still opening. Try Print again in a moment.`, icon: 'print' }, 8000)
    return request
  }
  const meet = startMeeting
  return {
    id,
    title: shownTitle,
    newDocument: (seed) =>
      attempt(`create a new ${noun}`, async () => {
        if (seed) await open(seed)
        else await makeAndOpen(docType, onOpen)
      }),
    makeCopy: (given) =>
      attempt(`copy this ${noun}`, async () => {
        const copy = async () => {
          await settleDocument(id)
          const body = given ?? (await api.documents.get(id))?.body
          if (body === undefined) return null
          return open({ title: `Copy of ${shownTitle()}`, body })
        }
        // Only these can be written in from the first letter on.
        await (docType === 'doc' || docType === 'sheet' ? typeIntoNext(copy) : copy())
      }),
    rename: () =>
      attempt(`rename this ${noun}`, async () => {
        const initial = options.title()
        const title = (await askForName(`Rename ${noun}`, initial))?.trim()
        if (!title) return
        await store().renameById(id, title)
        await onRenamed?.(title)
      }),
    openHistory: () => useDocHistoryStore.getState().open(id),
    ...(meet && { startMeeting: () => attempt('start a meeting', () => meet({ docType, id, title: shownTitle() })) }),
    moveToTrash: () =>
      attempt(`move this ${noun} to the trash`, async () => {
        const title = `Move "${shownTitle()}" to trash?`
        const body = 'You can restore it from the Documents trash.'
        if (!(await askToConfirm({ title, body, confirmLabel: 'Move to trash' }))) return
        await store().remove(id)
        await onTrashed()
      }),
    print: () =>
      attempt('print', async () => {
        const request = await requestOf()
        if (request) tellAnswer(await api.print.document(request))
      }),
    ...((docType === 'sheet' || docType === 'slides') && {
      exportPdf: () =>
        attempt('save the PDF', async () => {
          const request = await requestOf()
          if (request) tellAnswer(await savePdf(request))
        }),
    }),
  }
}
