// "New document" from wherever the user is: an empty one, opened at once.
import type { DocType } from '../../../../shared/records/document.ts'
import { makeAndOpen } from '../documents/makeAndOpen.ts'
import { showNotice } from '../notice/notices.ts'
import { useViewStore } from '../view/viewStore.ts'

export async function startBlankDocument(docType: DocType): Promise<void> {
  try {
    await makeAndOpen(docType, useViewStore.getState().goDocument)
  } catch (error) {
    console.error('[documents] a document could not be made', error)
    showNotice({ text: 'The new document could not be saved. Please try again.', icon: 'error' })
  }
}
