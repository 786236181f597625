// Opens draw.io files. Never fails: what cannot be carried over becomes the
// nearest thing of ours and is named in a warning. Pictures on the web stay
// addresses; nothing is fetched.
import { DIAGRAM_LIMITS } from '../types.ts'
import { warn } from '../warnings.ts'
import { childrenNamed, decodeDiagramPayload, findElement, parseLooseXml, type XmlElement } from '../xml.ts'
import { type ImportedDrawioPage, readGraphModel } from './readPage.ts'

export interface DrawioImportResult {
  pages: ImportedDrawioPage[]
  warnings: string[]
}

/** Test a file's size against this before reading it. */
export const MOST_DRAWIO_BYTES = 50 * 1024 * 1024
const MOST_PAGES = DIAGRAM_LIMITS.pages + 1
/** Unpacked characters of all pages together. */
const MOST_UNPACKED = 128 * 1024 * 1024

/**
 * Emptiness and size are tested before any parsing. The size test counts UTF-16 units of the text,
 * which can be fewer than the bytes of the file.
 */
export function parseDrawioFile(text = ''): DrawioImportResult {
  const pages: ImportedDrawioPage[] = []
  const warnings: string[] = []
  if (!text.trim()) return { pages, warnings: ['The draw.io file is empty'] }
  if (text.length > MOST_DRAWIO_BYTES) return { pages, warnings: ['The draw.io file is larger than 50 MB and was not opened'] }
  // Both arrays are filled in place, so a fault on the third page still returns the first two,
  // together with the warnings so far.
  try {
    const root = parseLooseXml(text, warnings)
    const file = findElement(root, 'mxfile')
    if (file) readPages(file, pages, warnings)
    else {
      // A graph model without the surrounding mxfile is taken as a single page.
      const model = findElement(root, 'mxGraphModel')
      if (model) pages.push(readGraphModel(model, 'Page-1', warnings))
      else warn(warnings, 'Not a draw.io file: no <mxfile> or <mxGraphModel> element found')
    }
  } catch (fault) {
    warn(warnings, `draw.io import failed: ${fault instanceof Error ? fault.message : String(fault)}`)
  }
  return { pages, warnings }
}

function readPages(file: XmlElement, pages: ImportedDrawioPage[], warnings: string[]): void {
  const diagrams = childrenNamed(file, 'diagram')
  if (!diagrams.length) warn(warnings, 'The file has no <diagram> pages')
  if (diagrams.length > MOST_PAGES) warn(warnings, `Only the first ${MOST_PAGES} of ${diagrams.length} pages were imported`)
  let unpacked = 0
  diagrams.slice(0, MOST_PAGES).forEach((diagram, i) => {
    const name = diagram.attrs.get('name') || `Page-${i + 1}`
    let model = childrenNamed(diagram, 'mxGraphModel')[0]
    // A model that stands as plain XML is used directly; only packed pages are decoded. The budget
    // is tested before decoding, so the page that crosses it is still read, and later packed pages
    // are skipped with a warning.
    if (!model && unpacked < MOST_UNPACKED) {
      const xml = decodeDiagramPayload(diagram.text, warnings, name)
      unpacked += xml?.length ?? 0
      if (xml) model = findElement(parseLooseXml(xml, warnings), 'mxGraphModel')
    }
    if (model) pages.push(readGraphModel(model, name, warnings))
    else warn(warnings, `${name}: no graph model found; page skipped`)
  })
}
