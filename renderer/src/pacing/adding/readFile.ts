// Reads a file of another program into the draft of a document.

import type { DocType, DocumentDraft } from '../../../../shared/records/document.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { normalizePageSetup } from '../../../../shared/writing/pageSetup.ts'
import { api } from '../../lib/api/index.ts'

type Read = DocumentDraft | { error?: string }

async function readWord(): Promise<Read> {
  const answer = await api.office.importDocx()
  if (!answer.ok) return answer
  const { htmlToNodes } = await import('../../lib/pastePayload/htmlNodes.ts')
  const nodes = htmlToNodes(answer.html)
  const doc = { type: 'doc', content: nodes.length ? nodes : [{ type: 'paragraph' }] }
  const body = answer.page ? { headingStyles: {}, page: normalizePageSetup(answer.page), doc } : doc
  return { docType: 'doc', title: answer.fileName.replace(/\.docx$/i, '') || 'Imported document', body }
}

async function readWorkbook(): Promise<Read> {
  const answer = await api.sheet.import()
  if (!answer.ok || !answer.body) return answer.ok ? {} : answer
  const { withRoom } = await import('../../sheets/index.ts')
  const body = normalizeSheetBody(answer.body)
  const title = answer.name.replace(/\.(xlsx|xls|csv)$/i, '') || 'Imported spreadsheet'
  return { docType: 'sheet', title, body: { ...body, sheets: body.sheets.map(withRoom) } }
}

async function readDeck(): Promise<Read> {
  const answer = await api.slides.import()
  if (!answer.ok || !answer.body) return answer.ok ? {} : answer
  return { docType: 'slides', title: answer.name.replace(/\.pptx$/i, '') || 'Imported deck', body: answer.body }
}

export const fileReaders: Partial<Record<DocType, { label: string; read: () => Promise<Read> }>> = {
  doc: { label: 'Word document', read: readWord },
  sheet: { label: 'Excel workbook or CSV', read: readWorkbook },
  slides: { label: 'PowerPoint deck', read: readDeck },
}
