// What editors ask to have printed: each kind of document has its own way onto paper.
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import type { PrintAnswer } from '../../../bridge/families/print.ts'
import { normalizeDesignBody } from '../../../shared/design/body.ts'
import { normalizeBody } from '../../../shared/diagrams/body.ts'
import { normalizeDrawDoc } from '../../../shared/draw/doc/normalise.ts'
import type { SheetPrintModel } from '../../../shared/printing/sheetModel.ts'
import { isObject } from '../../../shared/records/common.ts'
import { normalizeHeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { normalizePageSetup } from '../../../shared/writing/pageSetup.ts'
import { mapPrintRender } from '../../diagrams/export.ts'
import { designPrintRender } from '../design/export.ts'
import { pdfRender } from '../drawing/export.ts'
import { type PrintRender, printRender, renderToPdf } from '../render/render.ts'
import { fileStem, messageOf, saveMade } from '../saveFile.ts'
import type { Paper } from '../sheetPages/paginate.ts'
import { sheetPrintRender } from '../sheetPages/render.ts'
import { slidesPrintRender } from '../slides/print.ts'
import { writePrintRender } from './writing.ts'

interface Requested extends Record<string, unknown> {
  title: string
}

const isPaper = (value: unknown): value is Paper => value === 'a4' || value === 'letter'

interface Kind {
  fits: (request: Requested) => boolean
  render: (request: Requested) => Promise<PrintRender>
}
const KINDS: Readonly<Record<string, Kind>> = {
  write: {
    fits: ({ html }) => typeof html === 'string',
    render: ({ html, title, page, headingStyles }) =>
      writePrintRender({
        html: String(html),
        title,
        page: normalizePageSetup(page),
        headingStyles: normalizeHeadingStyles(headingStyles),
      }),
  },
  deck: { fits: ({ body }) => isObject(body), render: ({ body, title }) => slidesPrintRender(body, title) },
  design: {
    fits: ({ design }) => isObject(design),
    render: ({ design, title }) => designPrintRender(normalizeDesignBody(design), { title }),
  },
  diagram: {
    fits: ({ map }) => isObject(map),
    async render({ map, title }) {
      const { html, width, height, pdf } = await mapPrintRender(normalizeBody(map), title)
      return { html, size: { width, height }, pdf }
    },
  },
  draw: {
    fits: ({ draw }) => isObject(draw),
    render: ({ draw, title }) => pdfRender(normalizeDrawDoc(draw), undefined, title),
  },
  cells: {
    fits: ({ sheet, paper }) => isObject(sheet) && isPaper(paper),
    render: ({ sheet, paper }) => sheetPrintRender(sheet as unknown as SheetPrintModel, paper as Paper),
  },
}

const kindOf = (request: unknown): Kind | null => {
  if (!isObject(request) || typeof request.title !== 'string' || typeof request.app !== 'string') return null
  const kind = Object.hasOwn(KINDS, request.app) ? KINDS[request.app] : null
  return kind?.fits(request as Requested) ? kind : null
}

export async function printDocument(request: unknown): Promise<PrintAnswer> {
  const kind = kindOf(request)
  if (!kind) return { ok: false, error: 'Nothing to print.' }
  const { title } = request as Requested
  try {
    return await printRender(await kind.render(request as Requested), title)
  } catch (fault) {
    return { ok: false, error: `Could not prepare the print: ${messageOf(fault)}` }
  }
}

export async function exportSheetPdf(input: unknown): Promise<SaveAnswer> {
  if (!isObject(input) || !isObject(input.sheet) || !isPaper(input.paper)) return { ok: false, error: 'Nothing to export.' }
  const { title, sheet, paper } = input
  const saving = {
    title: 'Export as PDF',
    stem: fileStem(title, 'spreadsheet'),
    extension: 'pdf',
    kind: 'PDF',
    failure: 'Could not export PDF',
  }
  return saveMade(saving, async () => renderToPdf(await sheetPrintRender(sheet as unknown as SheetPrintModel, paper)))
}
