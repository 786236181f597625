// What AI and outside services do for a design. Each runs once at a time, says what it is doing, and leaves the design alone when it fails.
import type { StockPhoto } from '../../../../bridge/families/design.ts'
import type { ResearchOptions } from '../../../../shared/ai/research.ts'
import { changeShown, withPages } from '../../../../shared/design/changes.ts'
import { type DesignConcept, layoutConcept } from '../../../../shared/design/templates/layouts.ts'
import { withoutLooseStories } from '../../../../shared/design/threads.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { newId } from '../../../../shared/newId.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { placePicture } from '../../elements/index.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import { dataAddressOf } from '../../lib/link/dataAddressOf.ts'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { storePictureSource } from '../../lib/pastePayload/storePictures.ts'
import type { DesignSession } from '../editor/session.ts'
import { sizeOfPicture } from '../pictures.ts'
import { kindOfDesign } from '../sizeNames.ts'

type Refusal = { ok: false; error: string; needsKey?: true; needsApiKey?: true }
interface Fallbacks {
  key: string
  other: string
}

const NEEDS_ANTHROPIC = 'Add your Anthropic API key in Settings to generate designs.'

const running = new WeakMap<DesignSession, AbortController>()
export const isAsking = (session: DesignSession): boolean => running.has(session)
/** The request itself ends too, and with it what it costs. */
export function stopAsking(session: DesignSession): void {
  running.get(session)?.abort()
  if (running.delete(session)) session.store.setState({ busy: null })
}

/** Null when it was stopped or failed; why stands in the status bar then. */
async function ask<Answer extends { ok: true } | Refusal>(
  session: DesignSession,
  busy: string,
  call: (stop: AbortSignal) => Promise<Answer>,
  fallbacks: Fallbacks,
): Promise<Extract<Answer, { ok: true }> | null> {
  if (session.state.busy) return null
  const own = new AbortController()
  running.set(session, own)
  session.tell(null)
  session.store.setState({ busy })
  try {
    const answer = await stoppable(own.signal, () => call(own.signal))
    if (own.signal.aborted) return null
    if (answer.ok) return answer as Extract<Answer, { ok: true }>
    session.tell(answer.error || (answer.needsKey || answer.needsApiKey ? fallbacks.key : fallbacks.other), 12_000)
  } catch (fault) {
    if (own.signal.aborted) return null
    console.error('[design]', busy, fault)
    session.tell(fallbacks.other, 12_000)
  } finally {
    if (running.get(session) === own) {
      running.delete(session)
      session.store.setState({ busy: null })
    }
  }
  return null
}

/** True once it stands on the page. */
export async function generatePicture(session: DesignSession, prompt: string): Promise<boolean> {
  if (!prompt.trim()) return false
  const { w: width, h: height } = session.size
  const { pageId } = session
  const answer = await ask(session, 'Generating image…', () => api.design.generateImage({ prompt, width, height }), {
    key: 'Add your OpenAI API key in Settings → AI · API keys to generate images.',
    other: 'Image generation failed.',
  })
  if (!answer) return false
  const { pages, masters = [] } = session.design
  const isElsewhere = pageId !== session.pageId && [...pages, ...masters].some(({ id }) => id === pageId)
  await placePicture(session, answer.dataUrl, prompt.trim().slice(0, 120), undefined, {}, isElsewhere ? pageId : undefined)
  if (isElsewhere) session.tell('The image is on the page it was asked for.')
  return true
}

export async function searchPhotos(session: DesignSession, query: string): Promise<readonly StockPhoto[]> {
  if (!query.trim()) return []
  const answer = await ask(session, 'Searching photos…', () => api.design.searchPhotos({ query }), {
    key: 'Add a free Pexels API key in Settings → AI · API keys to search stock photos.',
    other: 'Stock search failed.',
  })
  if (answer && !answer.photos.length) session.tell('No photos found for that search.')
  return answer?.photos ?? []
}

export async function placePhoto(session: DesignSession, { full, alt, photographer }: StockPhoto): Promise<void> {
  const fallbacks = { key: 'The photo could not be loaded.', other: 'The photo could not be loaded.' }
  const answer = await ask(session, 'Loading the photo…', () => api.design.fetchImage({ url: full }), fallbacks)
  if (answer) await placePicture(session, answer.dataUrl, alt || `Photo by ${photographer}`)
}

type Picture = Extract<SlideElement, { type: 'image' }>
export const pictureAtHand = ({ chosen }: DesignSession): Picture | undefined => {
  const [only, more] = chosen
  return only?.type === 'image' && !more ? only : undefined
}

export async function removeBackground(session: DesignSession): Promise<void> {
  const picture = pictureAtHand(session)
  if (!picture) return
  const { id, src } = picture
  const { pageId } = session
  const answer = await ask(
    session,
    'Removing background…',
    async (stop) => {
      const dataUrl = src.startsWith('data:') ? src : await dataAddressOf(await (await fetch(pageAddress(src))).blob())
      return stoppable(stop, () => api.design.removeBackground({ dataUrl }))
    },
    {
      key: 'Add a remove.bg API key in Settings → AI · API keys to remove image backgrounds.',
      other: 'Background removal failed.',
    },
  )
  if (!answer) return
  const stored = (await storePictureSource(answer.dataUrl, picture.alt ?? '')) ?? answer.dataUrl
  const size = await sizeOfPicture(stored)
  // It may have been moved, changed or deleted meanwhile, and another page may be open.
  session.changeElement(
    id,
    (element) => (element.type === 'image' && element.src === src ? { ...element, ...size, src: stored } : element),
    {
      pageId,
    },
  )
}

const sizeOf = ({ width, height, category }: DesignBody) => ({ w: width, h: height, category })

/** On the open page; the others stay as they are. */
export function putLayout(session: DesignSession, made: DesignBody): boolean {
  const { background } = made
  const elements = made.elements.map((element) => ({ ...element, id: newId() }))
  return session.changeDesign(
    (design) => {
      const onPage = withPages({ ...design, editingMasterId: null }, design.pages)
      return withoutLooseStories({ ...changeShown(onPage, () => ({ background, elements })), brandApplied: true })
    },
    { selected: new Set(), story: null, linking: null },
  )
}

export async function generateDesign(session: DesignSession, prompt: string, sources?: ResearchOptions): Promise<boolean> {
  if (!prompt.trim()) return false
  const designKind = kindOfDesign(session.design)
  const page = openPageOf(session)
  const answer = await ask(session, 'Designing…', () => api.design.generateContent({ prompt, designKind, ...sources }), {
    key: NEEDS_ANTHROPIC,
    other: 'Design generation failed.',
  })
  if (!answer) return false
  const made = layoutConcept(sizeOf(session.design), session.kit, answer.content)
  if (!session.elements.length && page === openPageOf(session)) return putLayout(session, made)
  // What stands there would go: it is looked at first.
  offer(session, [made], page)
  return false
}

/** Those to choose from in the dialog "variations". */
const offered = new WeakMap<DesignSession, readonly DesignBody[]>()
export const offeredDesigns = (session: DesignSession): readonly DesignBody[] => offered.get(session) ?? []
const openPageOf = ({ design }: DesignSession): string | undefined => design.pages[design.activePage]?.id
/** `page`: the one that they were made for, which is opened again as long as it is there. */
function offer(session: DesignSession, designs: readonly DesignBody[], page: string | undefined): void {
  const at = session.design.pages.findIndex(({ id }) => id === page)
  if (at >= 0 && page !== openPageOf(session)) session.goTo(at)
  offered.set(session, designs)
  session.openDialog('variations')
}

export async function generateVariations(session: DesignSession, prompt: string, sources?: ResearchOptions): Promise<void> {
  if (!prompt.trim()) return
  const designKind = kindOfDesign(session.design)
  const wanted = { prompt, designKind, count: 6, ...sources }
  const page = openPageOf(session)
  const answer = await ask(session, 'Generating variations…', () => api.design.generateVariations(wanted), {
    key: NEEDS_ANTHROPIC,
    other: 'Could not generate variations.',
  })
  if (!answer) return
  const size = sizeOf(session.design)
  offer(
    session,
    answer.concepts.map((concept: DesignConcept) => layoutConcept(size, session.kit, concept)),
    page,
  )
}
