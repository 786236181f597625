// Written documents on their way to Word and PDF, Word files on their way in, and pictures to insert.
import { readFile } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import type { DocumentExport, PickedImage, WordImport } from '../../../bridge/families/office.ts'
import { normalizeHeadingStyles } from '../../../shared/writing/headingStyles.ts'
import { normalizePageSetup } from '../../../shared/writing/pageSetup.ts'
import { dialogParent } from '../../calls/dialogs.ts'
import { platform } from '../../platform/contract.ts'
import { cleanMarkup } from '../document/markup.ts'
import { askForOffice, placesOf } from '../officeProcess.ts'
import { writePrintRender, writingPage } from '../print/writing.ts'
import { renderToPdf } from '../render/render.ts'
import { fileStem, messageOf, saveMade } from '../saveFile.ts'

async function pickOne(title: string, name: string, extensions: readonly string[]): Promise<string | undefined> {
  const [path] = await platform().dialogs.pick('file', { title, filters: [{ name, extensions }], over: dialogParent() })
  return path
}

interface ReadWord {
  html: string
  page?: unknown
  notKept?: string
}

export async function importDocx(): Promise<WordImport> {
  const path = await pickOne('Import Word document', 'Word document', ['docx'])
  if (!path) return { ok: false }
  if (extname(path).toLowerCase() !== '.docx') {
    return { ok: false, error: 'Only .docx files can be imported (legacy .doc is not supported).' }
  }
  try {
    const { page, ...read } = await askForOffice<ReadWord>('document', { kind: 'word-read', file: path })
    return { ok: true, ...read, fileName: basename(path), ...(page !== undefined && { page: normalizePageSetup(page) }) }
  } catch (fault) {
    return { ok: false, error: `Could not read that document: ${messageOf(fault)}` }
  }
}

const pictureIds = (html: string) => [...html.matchAll(/zv-file:\/\/([\w-]+)/gi)].map((match) => match[1] ?? '')

export async function exportDocx({ html, title, page, headingStyles, comments }: DocumentExport): Promise<SaveAnswer> {
  const stem = fileStem(title, 'document')
  const saving = { title: 'Export as Word document', stem, extension: 'docx', kind: 'Word document', failure: 'Could not export' }
  return saveMade(saving, () => {
    const text = cleanMarkup(html, { keepsFileLinks: true })
    const document = {
      html: text,
      title: stem,
      page: normalizePageSetup(page),
      headingStyles: normalizeHeadingStyles(headingStyles),
      files: placesOf(pictureIds(text)),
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
  return saveMade(saving, () => writingPage({ title: stem, ...document }))
}

const TYPES: Readonly<Record<string, string>> = { svg: 'svg+xml', jpg: 'jpeg' }

export async function pickImage(): Promise<PickedImage> {
  const path = await pickOne('Insert image', 'Images', ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg'])
  if (!path) return { ok: false }
  const extension = extname(path).slice(1).toLowerCase()
  try {
    const bytes = await readFile(path)
    return { ok: true, dataUrl: `data:image/${TYPES[extension] ?? extension};base64,${bytes.toString('base64')}` }
  } catch (fault) {
    return { ok: false, error: messageOf(fault) }
  }
}
