// A deck as a PowerPoint file.
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import PptxGenJS from 'pptxgenjs'
import { inFront } from '../../../shared/slides/arrange.ts'
import { gatherGroups } from '../../../shared/slides/fileGroups.ts'
import { slideInk } from '../../../shared/slides/ink.ts'
import { LEVEL_STEP } from '../../../shared/slides/paint.ts'
import { resolveTheme } from '../../../shared/slides/themes.ts'
import type { Slide, SlideDeck, SlideElement, SlideTheme } from '../../../shared/slides/types.ts'
import { hexColor, xmlText } from '../ooxml.ts'
import type { StoredPictures } from '../pictures.ts'
import { addElement, IN_H, IN_W } from './elements.ts'
import { withGradients } from './gradients.ts'
import { withGroups } from './groups.ts'
import { withPictureBorders } from './pictureBorders.ts'

export interface SlidesFile {
  deck: SlideDeck
  title: string
  /** Where stored pictures lie, by their id. */
  files: StoredPictures
}

const groundOf = ({ background }: Slide, theme: SlideTheme): string =>
  (background?.type === 'solid' && hexColor(background.color)) || hexColor(theme.background) || 'ffffff'

/** The writer sets a paragraph's properties before each of its runs; only the first ones may stand there. */
const withSingleProperties = (xml: string): string =>
  xml.replace(/<a:p>[\s\S]*?<\/a:p>/g, (paragraph) => {
    let isFirst = true
    return paragraph.replace(/<a:pPr\b(?:[^>]*\/>|[\s\S]*?<\/a:pPr>)/g, (properties) => {
      const kept = isFirst ? properties : ''
      isFirst = false
      return kept
    })
  })

/** The writer moves only what has a sign before it. */
const withIndents = (xml: string): string =>
  xml.replace(/<a:pPr\b[^>]*\blvl="(\d)"[^>]*>/g, (tag, level: string) =>
    tag.replace('marL="0"', `marL="${Number(level) * LEVEL_STEP * 9525}"`),
  )

/** The writer has no word for a head row. `heads`: whether each table of the slide has one. */
function withHeadRows(xml: string, heads: readonly boolean[]): string {
  const next = heads.values()
  return xml.replace(/<a:tblPr\b/g, (tag) => (next.next().value ? `${tag} firstRow="1"` : tag))
}

/** Pictures that say nothing themselves would be read out by the name that the writer gives them. */
const withoutOwnNames = (xml: string): string => xml.replace(/ descr="preencoded\.\w+"/g, ' descr=""')

/** The masters come before the slides; the writer has them the other way round. */
const withOrderedLists = (xml: string): string =>
  xml.replace(/(<p:sldIdLst>[\s\S]*?<\/p:sldIdLst>)\s*(<p:notesMasterIdLst>[\s\S]*?<\/p:notesMasterIdLst>)/, '$2$1')

/** Each line of the notes is a paragraph; within one, PowerPoint shows them as one line. */
const withNoteLines = (xml: string): string =>
  xml.replace(/<a:p><a:r>(<a:rPr[^>]*\/>)<a:t>([^<]*)<\/a:t><\/a:r>/, (_, look: string, text: string) =>
    text
      .split(/\r?\n/)
      .map((line) => `<a:p><a:r>${look}<a:t>${line}</a:t></a:r>`)
      .join('</a:p>'),
  )

export async function writeSlides({ deck, title, files }: SlidesFile): Promise<Uint8Array> {
  const theme = resolveTheme(deck.theme)
  // The types name the module, which has the class as its default.
  const Writer = ((PptxGenJS as unknown as { default?: typeof PptxGenJS }).default ?? PptxGenJS) as typeof PptxGenJS
  const file = new Writer()
  file.title = xmlText(title)
  file.defineLayout({ name: 'WIDE', width: IN_W, height: IN_H })
  file.layout = 'WIDE'
  const written: SlideElement[][] = []
  for (const slide of deck.slides) {
    const page = file.addSlide()
    page.background = { color: groundOf(slide, theme) }
    const own = { ...theme, textColor: slideInk(slide, theme) }
    const shown: SlideElement[] = []
    for (const element of gatherGroups(inFront(slide.elements)))
      if ((await addElement(page, element, own, files)) !== false) shown.push(element)
    written.push(shown)
    const notes = xmlText(slide.notes ?? '').trim()
    if (notes) page.addNotes(notes)
  }
  const parts = unzipSync((await file.write({ outputType: 'uint8array' })) as Uint8Array)
  for (const [name, part] of Object.entries(parts)) {
    const shown = written[Number(/^ppt\/slides\/slide(\d+)\.xml$/.exec(name)?.[1]) - 1]
    if (shown) {
      const heads = shown.flatMap((element) => (element.type === 'table' ? !!element.headerRow : []))
      const xml = withHeadRows(withIndents(withSingleProperties(strFromU8(part))), heads)
      parts[name] = strToU8(withGroups(withoutOwnNames(withPictureBorders(withGradients(xml))), shown))
    } else if (name === 'ppt/presentation.xml') parts[name] = strToU8(withOrderedLists(strFromU8(part)))
    else if (/^ppt\/notesSlides\/[^/]+\.xml$/.test(name)) parts[name] = strToU8(withNoteLines(strFromU8(part)))
  }
  return zipSync(parts)
}
