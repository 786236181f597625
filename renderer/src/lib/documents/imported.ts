// What follows when a file of another program has been read into the open document.
import { useDocumentsStore } from '../stores/documents.ts'

const UNNAMED = /^(?:untitled(?: \w+)?)?$/i

/** A document that nobody has named takes the name of the file. */
export async function nameAfterFile(document: { id: string; title: string }, fileName: string): Promise<void> {
  const name = fileName.replace(/\.\w+$/, '').trim()
  if (!name || !UNNAMED.test(document.title.trim())) return
  try {
    await useDocumentsStore.getState().renameById(document.id, name)
  } catch (error) {
    // It keeps the name that it had, which the user sees.
    console.error('[documents] an imported document could not be named', error)
  }
}

/** `notKept`: by kind and count. */
export const tellNotKept = (notKept: string | undefined): string => (notKept ? ` Not kept in full: ${notKept}.` : '')

/** Where a file takes the place of all that was there. */
export const BROUGHT_BACK = 'Undo brings back what was here before'
