// Whatever arrives, as elements of a laid-out page. Rich text becomes a story, so that it can run on through further frames.
import { designTextOfNodes } from '../../design/interchange.ts'
import { newFrame } from '../../design/threads.ts'
import { newId } from '../../newId.ts'
import { isSlideElement } from '../../slides/deck.ts'
import { resolveTheme } from '../../slides/themes.ts'
import type { SlideElement } from '../../slides/types.ts'
import { pickBestForm } from '../forms.ts'
import { joinLosses, lossesOf } from '../losses.ts'
import { tallyDocContent } from '../nodes.ts'
import { explainInsertRefusal, nothingToInsert } from './refusals.ts'
import { docNodesToSlideParagraphs, textBoxOf } from './slideText.ts'
import { elementsOf, placedAtCorner } from './toSlide.ts'
import type { Conversion, Converted } from './types.ts'

export const toDesign: Conversion<'design'> = (incoming): Converted<'design'> => {
  const { body, forms, verb, size = { w: 800, h: 600 }, theme = resolveTheme(null) } = incoming
  const made = (elements: readonly SlideElement[], lossy: readonly string[] = []): Converted<'design'> =>
    elements.length ? { ok: true, body: { kind: 'design', elements: placedAtCorner(elements) }, lossy: [...lossy] } : nothingToInsert(verb)
  if (body?.kind === 'design') return { ok: true, body: structuredClone(body), lossy: [] }
  if (body?.kind === 'slide') return made(structuredClone(body.elements.filter(isSlideElement)))
  const best = pickBestForm(forms, ['rows', 'docNodes', 'image', 'svg', 'text', 'link'])
  if (best?.kind === 'docNodes' && best.value.length && !(best.value.length === 1 && best.value[0]?.type === 'image')) {
    const story = designTextOfNodes(best.value)
    if (!story.blocks.length) return explainInsertRefusal(body, 'design', verb)
    const { w, h } = textBoxOf(docNodesToSlideParagraphs(best.value, theme).paragraphs, theme, size).box
    const storyId = newId()
    const { marks, tables, images, codeBlocks, other } = tallyDocContent(best.value)
    const lossy = lossesOf([
      images > 0 && 'pictures',
      other.size > 0 && 'embeds',
      tables > 0 && 'tablesAsParagraphs',
      marks.size > 0 && 'marksPlain',
      codeBlocks > 0 && 'someStyles',
    ])
    return {
      ok: true,
      body: { kind: 'design', elements: [newFrame({ x: 0, y: 0, w, h }, storyId, 1, 1)], stories: { [storyId]: story } },
      lossy: joinLosses(best.lossy, lossy),
    }
  }
  const found = elementsOf({ ...incoming, size, theme })
  return found ? made(found.elements, found.lossy) : explainInsertRefusal(body, 'design', verb)
}
