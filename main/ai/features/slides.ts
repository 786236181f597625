// Slides from a description: the model writes an outline, which becomes slides in one of the themes.

import type { GeneratedSlides } from '../../../bridge/families/documents.ts'
import type { ResearchOptions } from '../../../shared/ai/research.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import { applyThemeToDeck, BUILTIN_THEMES, resolveTheme } from '../../../shared/slides/themes.ts'
import { extractModelJson, GROUNDING_RULE } from '../review/index.ts'
import { askModel, isReady, messageOf, refused, withoutKey, withResearch } from './askModel.ts'

const COUNTS: Readonly<Record<string, string>> = { redesign: '1 slide', append: '2 to 5 slides' }
const LAYOUTS = ['title', 'title-content', 'section']
const THEMES = BUILTIN_THEMES.map(({ id }) => id).join(', ')

const systemFor = (count: string) =>
  `You design a clear, well-paced slide deck. Reply with ONLY a JSON object of the form {"title": string, "theme": string, "slides": [{"title": string, "bullets": string[], "notes": string, "layout": "title"|"title-content"|"section"}]}. Produce ${count} that tell a coherent story. The first slide of a new deck uses layout "title". Keep bullets to at most 6 short points per slide; use an empty bullets array for title and section slides. Choose "theme" from exactly one of: ${THEMES}. Write one to three sentences of speaker notes per slide. No markdown, no code fences, no prose outside the JSON. Write in plain, confident, human prose. Do not use em dashes or emoji. Do not use a bold label followed by a colon as a heading substitute.${GROUNDING_RULE}`

function readSlide(given: unknown, index: number, made: string) {
  const { title, bullets, notes, layout } = isObject(given) ? given : {}
  return {
    id: `ai-${made}-${index}`,
    title: title ? String(title) : `Slide ${index + 1}`,
    bullets: Array.isArray(bullets) ? bullets.map(String) : [],
    notes: typeof notes === 'string' ? notes : '',
    layout: LAYOUTS.find((known) => known === layout) ?? (index === 0 ? 'title' : 'title-content'),
  }
}

export async function generateSlides(request: { mode?: string; prompt: string } & ResearchOptions): Promise<GeneratedSlides> {
  if (!isReady()) return withoutKey()
  const prompt = typeof request.prompt === 'string' ? request.prompt.trim() : ''
  if (!prompt) return refused('Describe what you want.')
  const answer = await askModel({
    purpose: 'document',
    system: systemFor(COUNTS[request.mode ?? ''] ?? '5 to 10 slides'),
    content: await withResearch(prompt, request),
    maxTokens: 3000,
    sentences: { declined: 'Claude declined this request. Try rephrasing it.' },
  })
  if (!answer.ok) return answer
  try {
    const outline = parseJson(extractModelJson(answer.text) ?? '')
    const slides = isObject(outline) && Array.isArray(outline.slides) ? outline.slides : []
    if (!slides.length) return refused('The deck came back empty. Try a more specific prompt.')
    const made = Date.now().toString(36)
    const deck = migrateSlidesBody({ slides: slides.map((slide, index) => readSlide(slide, index, made)) })
    const theme = isObject(outline) && typeof outline.theme === 'string' ? outline.theme : null
    const title = isObject(outline) && typeof outline.title === 'string' ? { title: outline.title } : {}
    return { ok: true, ...title, body: applyThemeToDeck(deck, resolveTheme(theme)) }
  } catch (fault) {
    return refused(messageOf(fault))
  }
}
