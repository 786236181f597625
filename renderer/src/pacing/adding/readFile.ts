// Reads a file of another program into the draft of a document.

import type { DocType, DocumentDraft } from '../../../../shared/records/document.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { normalizePageSetup } from '../../../../shared/writing/pageSetup.ts'
import { api } from '../../lib/api/index.ts'
import { tellNotKept } from '../../lib/documents/imported.ts'
import { showNotice } from '../../lib/notice/notices.ts'

type Read = DocumentDraft | { error?: string }

/** Once, by kind and count: the new document opens without these. */
function sayNotKept({ notKept }: { notKept?: string | undefined }): void {
  if (notKept) showNotice({ text: `Imported.${tellNotKept(notKept)}`, icon: 'info' }, 12_000)
}

async function readWord(): Promise<Read> {
  const answer = await api.office.importDocx()
  if (!answer.ok) return answer
  sayNotKept(answer)
  const { htmlToNodes } = await import('../../lib/pastePayload/htmlNodes.ts')
  const nodes = htmlToNodes(answer.html, { keepEmpty: true })
  const doc = { type: 'doc', content: nodes.length ? nodes : [{ type: 'paragraph' }] }
  const body = answer.page ? { headingStyles: {}, page: normalizePageSetup(answer.page), doc } : doc
  return { docType: 'doc', title: answer.fileName.replace(/\.docx$/i, '') || 'Imported document', body }
}

async function readWorkbook(): Promise<Read> {
  const answer = await api.sheet.import({ region: regionOf() })
  if (!answer.ok || !answer.body) return answer.ok ? {} : answer
  const { bodyOfFile } = await import('../../sheets/index.ts')
  sayNotKept(answer)
  const title = answer.name.replace(/\.(xlsx|xls|csv)$/i, '') || 'Imported spreadsheet'
  return { docType: 'sheet', title, body: bodyOfFile(answer.body, answer.name, answer.isSettled) }
}

async function readDeck(): Promise<Read> {
  const answer = await api.slides.import()
  if (!answer.ok || !answer.body) return answer.ok ? {} : answer
  sayNotKept(answer)
  return { docType: 'slides', title: answer.name.replace(/\.pptx$/i, '') || 'Imported deck', body: answer.body }
}

export const fileReaders: Partial<Record<DocType, { label: string; read: () => Promise<Read> }>> = {
  doc: { label: 'Word document', read: readWord },
  sheet: { label: 'Excel workbook or CSV', read: readWorkbook },
  slides: { label: 'PowerPoint deck', read: readDeck },
}
