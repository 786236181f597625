// A Word file as the body of a new document.
import type { OfficeFile } from '../../../bridge/families/office.ts'
import { htmlToNodes } from '../lib/pastePayload/htmlNodes.ts'
import { storeNodePictures } from '../lib/pastePayload/storePictures.ts'

export async function bodyOfWord(file: Extract<OfficeFile, { docType: 'doc' }>): Promise<unknown> {
  // Pictures become files of their own, or every save would write them again.
  const { nodes } = await storeNodePictures(htmlToNodes(file.html, { keepEmpty: true }))
  const doc = { type: 'doc', content: nodes.length ? nodes : [{ type: 'paragraph' }] }
  return file.page ? { headingStyles: {}, page: file.page, doc } : doc
}
