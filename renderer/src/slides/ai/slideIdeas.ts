// What the assistant proposes for the open slide. Nothing changes before it is applied, and then the slide that it was made for takes it.
import { createStore } from 'zustand'
import { elementText, hasWords, withPlainText } from '../../../../shared/slides/text.ts'
import { applyThemeToDeck, BUILTIN_THEMES, changeTheme } from '../../../../shared/slides/themes.ts'
import type { Slide, SlideDeck, TextElement } from '../../../../shared/slides/types.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import type { SlidesSession } from '../editor/session.ts'

export type IdeaKind = 'transform' | 'notes' | 'design'
export interface SlideIdea {
  busy: boolean
  error: string | null
  result: string | null
  kind: IdeaKind | null
  /** The heading over the result. */
  label: string | null
  /** What was asked, to be put in other words. */
  instruction: string
  /** What the result would take the place of. */
  before: string
  slideId: string | undefined
}
const NOTHING: SlideIdea = {
  busy: false,
  error: null,
  result: null,
  kind: null,
  label: null,
  instruction: '',
  before: '',
  slideId: undefined,
}

const textsOf = (slide: Slide | undefined) => (slide?.elements ?? []).filter((element): element is TextElement => element.type === 'text')
export const slideText = (slide: Slide | undefined): string => (slide?.elements ?? []).filter(hasWords).map(elementText).join('\n').trim()

/** What a rewrite is about, and where it goes. */
function textToRewrite(slide: Slide | undefined): TextElement | undefined {
  const texts = textsOf(slide)
  return texts.find(({ styleRole }) => styleRole === 'body') ?? texts[0]
}

const BLOCKS = 'h1, h2, h3, h4, h5, h6, p, li, blockquote, pre, tr'
/** One line a block. */
export function linesOfHtml(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const element of body.querySelectorAll('style, script, title')) element.remove()
  for (const line of body.querySelectorAll('br')) line.replaceWith('\n')
  const blocks = [...body.querySelectorAll(BLOCKS)].filter((block) => !block.querySelector(BLOCKS))
  return (blocks.length ? blocks : [body])
    .flatMap((block) => (block.textContent ?? '').split('\n'))
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join('\n')
}

const CHANGED = 'These words have changed since. Ask again, or copy the result.'

type Answer = { ok: true; html: string } | { ok: false; error: string }
async function wordsOf(answer: Promise<Answer>): Promise<string> {
  const given = await answer
  if (!given.ok) throw new Error(given.error)
  return linesOfHtml(given.html)
}
const ask = (prompt: string) => wordsOf(api.ai.suggestDocContent({ prompt }))

const NOTES =
  'Write concise speaker notes for a presenter to say out loud while showing this slide. Return a short paragraph or two of plain prose, no slide title, no markdown headings. The slide content is:'
const designPrompt = (names: string) =>
  `Recommend the single best visual theme for this slide's content from this exact list: ${names}. Reply with just the theme name on its own, then one short sentence explaining why it suits the content. The slide content is:`

export type SlideIdeas = ReturnType<typeof createSlideIdeas>

export function createSlideIdeas(session: SlidesSession) {
  const store = createStore<SlideIdea>(() => NOTHING)
  /** What is waited for; an answer to anything else comes too late. */
  let current = NOTHING
  let asking = new AbortController()
  const text = () => slideText(session.slide)
  const run = async (given: Pick<SlideIdea, 'kind' | 'label' | 'instruction' | 'before'>, work: () => Promise<string>) => {
    if (store.getState().busy) return
    const own = { ...NOTHING, ...given, busy: true, slideId: session.slide?.id }
    current = own
    asking = new AbortController()
    store.setState(own)
    try {
      const result = await stoppable(asking.signal, work)
      if (current === own) store.setState({ busy: false, result })
    } catch (fault) {
      if (current === own) store.setState({ busy: false, error: (fault instanceof Error && fault.message) || String(fault) })
    }
  }
  const transform = (instruction: string, label: string) => {
    const target = textToRewrite(session.slide)
    const before = target ? elementText(target) : ''
    return run({ kind: 'transform', label, instruction, before }, () => wordsOf(api.ai.rewriteSelection({ text: before, instruction })))
  }
  const draftNotes = (instruction = NOTES) =>
    run({ kind: 'notes', label: 'Speaker notes', instruction, before: session.slide?.notes ?? '' }, async () => {
      const own = text()
      if (!own) throw new Error('This slide has no text to draft notes from yet. Add some text first.')
      return ask(`${instruction}\n\n${own}`)
    })
  const recommendDesign = (instruction = designPrompt(BUILTIN_THEMES.map(({ name }) => name).join(', '))) =>
    run({ kind: 'design', label: 'Design upgrade', instruction, before: session.theme.name }, () =>
      ask(`${instruction}\n\n${text() || '(no text yet)'}`),
    )

  const putText = (result: string, before: string): string | null => {
    const target = textToRewrite(session.slide)
    if (!target) return 'This slide has no text element to apply the rewrite to.'
    if (elementText(target) !== before) return CHANGED
    session.changeElement(target.id, (element) => (element.type === 'text' ? withPlainText(element, result) : element))
    return null
  }
  const putTheme = (result: string): string | null => {
    const [first = ''] = result.toLowerCase().split('\n')
    const theme = BUILTIN_THEMES.find(({ name }) => first.includes(name.toLowerCase()))
    if (!theme) return 'The design suggestion did not name a theme we have. Pick one from the Layout tab.'
    session.changeDeck(changeTheme(session.state.deck, theme))
    return null
  }
  return {
    store,
    transform,
    freeform: (instruction: string) => transform(instruction, 'Your instruction'),
    draftNotes: () => draftNotes(),
    recommendDesign: () => recommendDesign(),
    /** The same once more, in other words. */
    again(instruction: string) {
      const { kind, label } = store.getState()
      if (kind === 'notes') return draftNotes(instruction)
      return kind === 'design' ? recommendDesign(instruction) : transform(instruction, label ?? '')
    },
    stop() {
      asking.abort()
      current = NOTHING
      store.setState(NOTHING)
    },
    apply() {
      const { kind, result, before, slideId } = store.getState()
      if (result === null) return
      const put = (): string | null => {
        if (kind === 'design') return putTheme(result)
        // Another slide may be open by now, and its own words must not be written over.
        const at = session.state.deck.slides.findIndex(({ id }) => id === slideId)
        if (at < 0) return 'The slide this was made for is not there any more.'
        session.goTo(at)
        if (kind === 'transform') return putText(result, before)
        if ((session.slide?.notes ?? '') !== before) return CHANGED
        session.changeSlide((slide) => ({ ...slide, notes: result }))
        return null
      }
      const refusal = put()
      // What could not be applied can still be copied.
      if (refusal) session.tell(refusal)
      else store.setState(NOTHING)
    },
  }
}

export type DeckMode = 'deck' | 'append' | 'redesign'

/** Of a new deck the theme counts; further slides take the one that is there. */
export function applyGenerated(session: SlidesSession, mode: DeckMode, made: SlideDeck): void {
  const { deck, index } = session.state
  if (mode === 'deck') {
    session.changeDeck({ ...deck, slides: made.slides, theme: made.theme }, { index: 0, selected: new Set() })
    return
  }
  const { slides } = applyThemeToDeck(made, session.theme)
  if (mode === 'append') {
    session.changeDeck({ ...deck, slides: deck.slides.toSpliced(index + 1, 0, ...slides) }, { index: index + 1, selected: new Set() })
    return
  }
  const [next] = slides
  if (next) {
    const { elements, background, layout } = next
    session.changeSlide((slide) => ({ ...slide, elements, ...(background && { background }), ...(layout && { layout }) }), {
      selected: new Set(),
    })
  }
}
