// Adding, copying, moving and removing whole slides.
import { layoutPlaceholders } from '../../../../shared/slides/layouts.ts'
import { findStarterSlide } from '../../../../shared/slides/starters.ts'
import { elementText } from '../../../../shared/slides/text.ts'
import type { Slide } from '../../../../shared/slides/types.ts'
import type { SlidesSession } from './session.ts'

let count = 0
/** Two slides made in one moment must not share an id. */
const slideId = () => {
  count++
  return `sl-${Date.now().toString(36)}${count.toString(36)}`
}

export function addSlideFromTemplate(session: SlidesSession, templateId: string): void {
  if (session.singleSlide) return
  const { theme } = session
  const slide: Slide = {
    id: slideId(),
    notes: '',
    layout: templateId === 'blank' ? 'blank' : 'title-content',
    elements: findStarterSlide(templateId)?.build(theme) ?? layoutPlaceholders('title-content', theme),
    transition: 'none',
    background: { type: 'solid', color: theme.background },
    schemaVersion: 2,
  }
  // What is typed next are its first words, as long as no one presses elsewhere. A quote begins with its mark alone.
  const first = slide.elements.find((element) => element.type === 'text' && elementText(element).length > 1)
  insertAfter(session, session.state.index, slide, first && [first.id])
  // With a shape in hand, its letters would choose other tools.
  session.endTool()
}

function insertAfter(session: SlidesSession, at: number, slide: Slide, selected: readonly string[] = []) {
  const { deck } = session.state
  const index = Math.min(at + 1, deck.slides.length)
  session.changeDeck({ ...deck, slides: deck.slides.toSpliced(index, 0, slide) }, { index, selected: new Set(selected) })
}

/** Its elements keep their ids towards each other, so that a morph finds them again. */
export function duplicateSlide(session: SlidesSession, at = session.state.index): void {
  const slide = session.state.deck.slides[at]
  if (slide) insertAfter(session, at, { ...slide, id: slideId() })
}

export function deleteSlide(session: SlidesSession, at = session.state.index): void {
  const { deck, index } = session.state
  if (deck.slides.length < 2) return
  session.changeDeck({ ...deck, slides: deck.slides.toSpliced(at, 1) }, { index: at < index ? index - 1 : index })
}

export function moveSlide(session: SlidesSession, from: number, to: number): void {
  const { deck, index } = session.state
  const slide = deck.slides[from]
  const at = Math.max(0, Math.min(to, deck.slides.length - 1))
  if (!slide || at === from) return
  const slides = deck.slides.toSpliced(from, 1).toSpliced(at, 0, slide)
  const shown = deck.slides[index]
  session.changeDeck({ ...deck, slides }, { index: shown ? slides.indexOf(shown) : at })
}
