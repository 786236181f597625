// What cards create in one press.
import type { DocType } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

const TITLES: Partial<Record<DocType, string>> = { doc: 'Untitled document', sheet: 'Untitled spreadsheet', slides: 'Untitled deck' }

export async function createBlankDocument(docType: DocType): Promise<void> {
  try {
    const { id } = await api.documents.create({ docType, title: TITLES[docType] ?? 'Untitled' })
    useViewStore.getState().goDocument(id)
    await useDocumentsStore.getState().refresh()
  } catch (error) {
    console.error('[home] a document could not be made', error)
    showNotice({ text: 'The new document could not be saved. Please try again.', icon: 'error' })
  }
}
