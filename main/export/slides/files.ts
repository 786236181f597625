// Decks as PowerPoint files and PDFs, and PowerPoint files as decks.
import { basename } from 'node:path'
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import type { DeckExport, DeckImport } from '../../../bridge/families/slides.ts'
import type { ReadyJson } from '../../../bridge/wire.ts'
import { fileAddressOf } from '../../../shared/fileAddress.ts'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import type { SlideDeck } from '../../../shared/slides/types.ts'
import { dialogParent } from '../../calls/dialogs.ts'
import { platform } from '../../platform/contract.ts'
import { askForOffice, picturesOf, readForPage } from '../officeProcess.ts'
import { renderToPdf } from '../render/render.ts'
import { fileStem, messageOf, saveMade } from '../saveFile.ts'
import { slidesPrintRender } from './print.ts'

const pictureIds = ({ slides }: SlideDeck): string[] =>
  slides
    .flatMap(({ elements }) => elements)
    .flatMap((element) => (element.type === 'image' && /^zv-file:\/\/([\w-]+)/.exec(fileAddressOf(element.src))?.[1]) || [])

export function exportSlides({ body, title, format = 'pptx' }: DeckExport): Promise<SaveAnswer> {
  const kind = format.toUpperCase()
  const isFile = format === 'pptx'
  const failure = isFile ? 'Could not export' : 'Could not export PDF'
  const stem = fileStem(title, 'presentation')
  return saveMade({ title: `Export as ${kind}`, stem, extension: format, kind, failure }, async () => {
    if (!isFile) return renderToPdf(await slidesPrintRender(body, title))
    const deck = migrateSlidesBody(body)
    return askForOffice<Uint8Array>('file', {
      kind: 'slides-write',
      slides: { deck, title: stem, files: await picturesOf(pictureIds(deck)) },
    })
  })
}

export async function importPptx(): Promise<DeckImport | ReadyJson> {
  const filters = [{ name: 'PowerPoint', extensions: ['pptx'] }]
  const [path] = await platform().dialogs.pick('file', { title: 'Import PowerPoint', filters, over: dialogParent() })
  if (!path) return { ok: false }
  try {
    return await readForPage({ kind: 'slides-read', file: path }, { ok: true, name: basename(path) })
  } catch (fault) {
    return { ok: false, error: `Could not read that file: ${messageOf(fault)}` }
  }
}
