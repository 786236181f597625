// Written documents on their way to Word and PDF, Word files on their way in, and pictures to insert.
import { basename, extname } from 'node:path'
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import type { DocumentExport, PickedImage, WordImport } from '../../../bridge/families/office.ts'
import type { ReadyJson } from '../../../bridge/wire.ts'
import { normalizeHeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { normalizePageSetup } from '../../../shared/writing/pageSetup.ts'
import { dialogParent } from '../../calls/dialogs.ts'
import { faultCode } from '../../db/faults.ts'
import { readWithin } from '../../files/readTextFile.ts'
import { platform } from '../../platform/contract.ts'
import { cleanMarkup } from '../document/markup.ts'
import { askForOffice, picturesOf, readForPage } from '../officeProcess.ts'
import { pagesOfHeadings, writePrintRender, writingPage } from '../print/writing.ts'
import { renderToPdf } from '../render/render.ts'
import { fileStem, messageOf, saveMade } from '../saveFile.ts'

async function pickOne(title: string, name: string, extensions: readonly string[]): Promise<string | undefined> {
  const [path] = await platform().dialogs.pick('file', { title, filters: [{ name, extensions }], over: dialogParent() })
  return path
}

export async function importDocx(takesComments = false): Promise<WordImport | ReadyJson> {
  const path = await pickOne('Import Word document', 'Word document', ['docx'])
  if (!path) return { ok: false }
  if (extname(path).toLowerCase() !== '.docx') {
    return { ok: false, error: 'Only .docx files can be imported (legacy .doc is not supported).' }
  }
  try {
    return await readForPage({ kind: 'word-read', file: path, takesComments }, { ok: true, fileName: basename(path) })
  } catch (fault) {
    return { ok: false, error: `Could not read that document: ${messageOf(fault)}` }
  }
}

const pictureIds = (html: string) => [...html.matchAll(/zv-file:\/\/([\w-]+)/gi)].map((match) => match[1] ?? '')

export async function exportDocx({ html, title, page, headingStyles, comments }: DocumentExport): Promise<SaveAnswer> {
  const stem = fileStem(title, 'document')
  const saving = { title: 'Export as Word document', stem, extension: 'docx', kind: 'Word document', failure: 'Could not export' }
  return saveMade(saving, async () => {
    const pages = await pagesOfHeadings({ html, title, page, headingStyles })
    const text = cleanMarkup(html, { keepsFileLinks: true, pages })
    const document = {
      html: text,
      title: stem,
      page: normalizePageSetup(page),
      headingStyles: normalizeHeadingStyles(headingStyles),
      files: await picturesOf(pictureIds(text)),
      ...(Array.isArray(comments) && { comments }),
    }
    return askForOffice<Uint8Array>('file', { kind: 'word-write', document })
  })
}

export async function exportPdf({ title, ...document }: DocumentExport): Promise<SaveAnswer> {
  const saving = {
    title: 'Export as PDF',
    stem: fileStem(title, 'document'),
    extension: 'pdf',
    kind: 'PDF',
    failure: 'Could not export PDF',
  }
  return saveMade(saving, async () => renderToPdf(await writePrintRender({ title, ...document })))
}

export async function exportHtml({ title, ...document }: DocumentExport): Promise<SaveAnswer> {
  const stem = fileStem(title, 'document')
  const saving = { title: 'Export as web page', stem, extension: 'html', kind: 'Web page', failure: 'Could not export the web page' }
  return saveMade(saving, () => writingPage({ title, ...document }))
}

const TYPES: Readonly<Record<string, string>> = { svg: 'svg+xml', jpg: 'jpeg' }

/** It becomes a part of the text, which has to be kept as a whole. */
const MOST_PICTURE = 40 * 1024 * 1024

export async function pickImage(): Promise<PickedImage> {
  const path = await pickOne('Insert image', 'Images', ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg'])
  if (!path) return { ok: false }
  const extension = extname(path).slice(1).toLowerCase()
  try {
    const bytes = await readWithin(path, MOST_PICTURE)
    const dataUrl = `data:image/${TYPES[extension] ?? extension};base64,${bytes.toString('base64')}`
    return { ok: true, dataUrl, name: basename(path, extname(path)) }
  } catch (fault) {
    return { ok: false, error: faultCode(fault) ? 'It could not be read.' : messageOf(fault) }
  }
}
