// A finished page of HTML as a file, or printed to a PDF.
import type { PageExport, SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import { isObject } from '../../../shared/records/common.ts'
import { renderToPdf } from '../render/render.ts'
import { fileStem, saveMade } from '../saveFile.ts'

async function exportPage(given: unknown, extension: 'html' | 'pdf', make: (html: string) => Promise<Uint8Array | string>) {
  const { html, suggestedName } = isObject(given) ? given : {}
  if (typeof html !== 'string') throw new Error('There is nothing to export.')
  const name = typeof suggestedName === 'string' ? suggestedName.replace(/\.(?:html?|pdf)$/i, '').trim() : ''
  const kind = extension.toUpperCase()
  const saving = { title: `Export as ${kind}`, stem: fileStem(name, 'note'), extension, kind, failure: `Could not export ${kind}` }
  const answer = await saveMade(saving, () => make(html))
  // Those who ask count on a failed export to fail.
  if (!answer.ok && answer.error) throw new Error(answer.error)
  return answer
}

export const exportHtmlPage = (given: PageExport): Promise<SaveAnswer> => exportPage(given, 'html', async (html) => html)

export const exportPdfPage = (given: PageExport): Promise<SaveAnswer> =>
  exportPage(given, 'pdf', (html) => renderToPdf({ html, pdf: { background: true, paper: 'A4' } }))
