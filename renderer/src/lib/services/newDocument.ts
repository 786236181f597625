// "New document" from wherever the user is: an empty one, opened at once.
import type { DocType } from '../../../../shared/records/document.ts'
import { showNotice } from '../notice/notices.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { useViewStore } from '../view/viewStore.ts'

export async function startBlankDocument(docType: DocType): Promise<void> {
  try {
    const { id } = await useDocumentsStore.getState().createBlank(docType)
    useViewStore.getState().goDocument(id)
  } catch (error) {
    console.error('[documents] a document could not be made', error)
    showNotice({ text: 'The new document could not be saved. Please try again.', icon: 'error' })
  }
}
