// The one way of whatever is pasted, dropped or kept as a snippet into an editor: converted to the editor's own kind, its pictures stored,
// and what was lost told in one notice.
import type { ClipboardOffer, DocNode } from '../../../../shared/interchange/forms.ts'
import type { BodyOf } from '../../../../shared/interchange/paste/types.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { SnippetBody, SnippetKind } from '../../../../shared/records/snippet.ts'
import type { SlideTheme } from '../../../../shared/slides/types.ts'
import { pageAddress } from '../link/pageAddress.ts'
import { showNotice } from '../notice/notices.ts'
import { measurePicture } from './drawMarkup.ts'
import { storeNodePictures, storePictureSource } from './storePictures.ts'

export interface InsertTarget<K extends SnippetKind> {
  kind: K
  /** Of the slide or page. */
  size?: { w: number; h: number }
  theme?: SlideTheme
  verb?: 'paste' | 'drop'
  insert(body: BodyOf<K>): Insertion | Promise<Insertion>
}
/** False, or why not, when it was not taken; what stayed behind of it, when not all of it was. */
type Insertion = boolean | { declined: string } | { lossy: readonly string[] }
export type InsertAnswer = { ok: true; lossy: readonly string[] } | { ok: false; reason: string }

/** A picture whose size nobody knew keeps its proportions in the width it was given. */
async function storeElementPicture(element: unknown): Promise<unknown> {
  if (!isObject(element) || element.type !== 'image' || typeof element.src !== 'string') return element
  const { src, alt, naturalW, w } = element
  const stored = (await storePictureSource(src, typeof alt === 'string' ? alt : '')) ?? src
  const size = naturalW ? null : await measurePicture(pageAddress(stored))
  const width = Math.min(Number(w) || 480, size?.width ?? Number.POSITIVE_INFINITY)
  const sized = size && {
    w: width,
    h: Math.round((width * size.height) / size.width),
    naturalW: size.width,
    naturalH: size.height,
    lockAspect: true,
  }
  return { ...element, src: stored, ...sized }
}

async function withStoredPictures<B extends SnippetBody>(body: B): Promise<B> {
  if (body.kind === 'doc') return { ...body, content: (await storeNodePictures(body.content as DocNode[])).nodes }
  if (body.kind === 'slide' || body.kind === 'design')
    return { ...body, elements: await Promise.all(body.elements.map(storeElementPicture)) }
  return body
}

export async function insertOffer<K extends SnippetKind>(offer: ClipboardOffer, target: InsertTarget<K>): Promise<InsertAnswer> {
  const { convertOfferTo } = await import('../../../../shared/interchange/paste/convert.ts')
  const { kind, size, theme, verb = 'paste' } = target
  const converted = convertOfferTo(offer, kind, { verb, ...(size && { size }), ...(theme && { theme }) })
  if (!converted.ok) return converted
  const answer = await target.insert(await withStoredPictures(converted.body))
  if (answer === true) return { ok: true, lossy: converted.lossy }
  if (!answer) return { ok: false, reason: 'Nothing was inserted.' }
  return 'declined' in answer ? { ok: false, reason: answer.declined } : { ok: true, lossy: [...answer.lossy, ...converted.lossy] }
}

export async function insertBody<K extends SnippetKind>(body: SnippetBody, target: InsertTarget<K>): Promise<InsertAnswer> {
  const { offerOfBody } = await import('./offerOfBody.ts')
  return insertOffer(await offerOfBody(body), target)
}

const MOST_TOLD = 3
/** Nothing when all of it came along. */
export function tellInsert(answer: InsertAnswer): void {
  if (!answer.ok) showNotice({ text: answer.reason, icon: 'info' }, 8000)
  else if (answer.lossy.length) showNotice({ text: answer.lossy.slice(0, MOST_TOLD).join(' '), icon: 'info' }, 8000)
}

/** For a paste, whose event is over by now. */
export async function pasteOffer<K extends SnippetKind>(
  offer: ClipboardOffer | Promise<ClipboardOffer>,
  target: InsertTarget<K>,
): Promise<boolean> {
  try {
    const answer = await insertOffer(await offer, target)
    tellInsert(answer)
    return answer.ok
  } catch (error) {
    console.error('[paste] could not be inserted', error)
    showNotice({ text: 'This could not be pasted.', icon: 'warning' }, 8000)
    return false
  }
}
