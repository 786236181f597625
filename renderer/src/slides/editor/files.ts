// Decks as files of other programs.
import { inFront } from '../../../../shared/slides/arrange.ts'
import { migrateSlidesBody } from '../../../../shared/slides/deck.ts'
import { gatherGroups } from '../../../../shared/slides/fileGroups.ts'
import { elementText } from '../../../../shared/slides/text.ts'
import type { Slide, SlideDeck, SlideElement } from '../../../../shared/slides/types.ts'
import { embedsAsPictures, GREY_BOX } from '../../elements/index.ts'
import { api } from '../../lib/api/index.ts'
import { tellNotKept } from '../../lib/documents/imported.ts'
import { storePictureSource } from '../../lib/pastePayload/storePictures.ts'
import type { SlidesSession } from './session.ts'

const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)

const moves = ({ slides }: SlideDeck): boolean =>
  slides.some(({ transition = 'none', elements }) => transition !== 'none' || elements.some(({ anim }) => anim))
const countGrouped = (elements: readonly SlideElement[]) => elements.filter(({ groupId }) => groupId).length
const losesGroups = ({ slides }: SlideDeck): boolean =>
  slides.some(({ elements }) => countGrouped(gatherGroups(inFront(elements))) < countGrouped(elements))

function notKept(deck: SlideDeck, format: 'pptx' | 'pdf'): string {
  const isPptx = format === 'pptx'
  const lost = [
    ...(deck.slides.some(({ elements }) => elements.some(({ type }) => type === 'widget')) ? [GREY_BOX] : []),
    ...(isPptx && moves(deck) ? ['Transitions and entrance animations are not in the PowerPoint file.'] : []),
    ...(isPptx && losesGroups(deck)
      ? ['Groups with a table, or with something between their parts, are loose in the PowerPoint file.']
      : []),
  ]
  return lost.length ? `. ${lost.join(' ')}` : ''
}

/** As files and paper have it. */
export async function shownDeck(deck: SlideDeck): Promise<SlideDeck> {
  const draw = await embedsAsPictures(deck.slides.flatMap(({ elements }) => elements))
  return { ...deck, slides: deck.slides.map((slide) => ({ ...slide, elements: slide.elements.map(draw) })) }
}

export async function exportDeck(session: SlidesSession, title: string, format: 'pptx' | 'pdf'): Promise<void> {
  try {
    const body = await shownDeck(session.state.deck)
    const answer = await api.slides.export({ body, title: title || 'Untitled deck', format })
    if (answer.ok) session.tell(`Saved ${answer.path}${notKept(body, format)}`)
    else if (answer.error) session.tell(answer.error)
  } catch (fault) {
    session.tell(`The deck could not be saved as a file: ${messageOf(fault)}`)
  }
}

/** A new deck has one slide, on which nobody has written yet. */
const isUntouched = ({ slides }: SlideDeck): boolean =>
  slides.length === 1 &&
  !!slides[0]?.elements.every((element) => element.type === 'text' && /^(?:title slide)?$/i.test(elementText(element).trim()))

const LEAST_STORED = 4096

/** Pictures come inside the slides, where every save would write them again. */
async function storePictures(slides: readonly Slide[]): Promise<Slide[]> {
  const stored = new Map<string, string>()
  for (const element of slides.flatMap(({ elements }) => elements)) {
    if (element.type !== 'image' || element.src.length < LEAST_STORED || stored.has(element.src)) continue
    stored.set(element.src, (await storePictureSource(element.src, element.alt)) ?? element.src)
  }
  return slides.map((slide) => ({
    ...slide,
    elements: slide.elements.map((element) =>
      element.type === 'image' ? { ...element, src: stored.get(element.src) ?? element.src } : element,
    ),
  }))
}

export async function bodyOfDeck(given: unknown): Promise<SlideDeck> {
  const deck = migrateSlidesBody(given)
  return { ...deck, slides: await storePictures(deck.slides) }
}

/** The slides of the file follow the open one, or take the place of the blank one of a new deck. */
export async function importPptx(session: SlidesSession, onImported: (fileName: string) => void = () => {}): Promise<void> {
  try {
    const answer = await api.slides.import()
    if (!answer.ok) return answer.error ? session.tell(answer.error) : undefined
    const { slides } = await bodyOfDeck(answer.body)
    const { deck, index } = session.state
    const isNew = isUntouched(deck)
    const taken = new Set(deck.slides.map(({ id }) => id))
    const fresh = slides.map((slide, at) =>
      taken.has(slide.id) ? { ...slide, id: `${slide.id}-${Date.now().toString(36)}-${at}` } : slide,
    )
    const at = isNew ? 0 : index + 1
    session.changeDeck({ ...deck, slides: deck.slides.toSpliced(at, isNew ? 1 : 0, ...fresh) }, { index: at, selected: new Set() })
    if (isNew) onImported(answer.name)
    const { skippedShapes = 0, notKept } = answer
    const boxes = skippedShapes === 1 ? ' 1 shape became a plain box.' : skippedShapes ? ` ${skippedShapes} shapes became plain boxes.` : ''
    session.tell(`Imported ${answer.name}.${boxes}${tellNotKept(notKept)}`)
  } catch (fault) {
    session.tell(`The file could not be read: ${messageOf(fault)}`)
  }
}
