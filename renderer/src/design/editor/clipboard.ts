// Copies of elements with their stories. Slides get them in a form of their own, and whatever comes from elsewhere becomes part of the page.

import { counted } from '../../../../shared/counted.ts'
import { contentOf, type DesignContent, insertContent, MASTER_REFUSES_STORIES, readContent } from '../../../../shared/design/copies.ts'
import { designTextOfNodes, toSlideElements } from '../../../../shared/design/interchange.ts'
import { fitElements } from '../../../../shared/design/rescale.ts'
import { blockPlainText, type DesignText, designTextStats, parsePlainText } from '../../../../shared/design/text.ts'
import { pourStory, storyIdOf } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { pickBestForm } from '../../../../shared/interchange/forms.ts'
import { lossesOf } from '../../../../shared/interchange/losses.ts'
import { tallyDocContent } from '../../../../shared/interchange/nodes.ts'
import type { SnippetKind } from '../../../../shared/records/snippet.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { addPictures, copiedElements, copySelection, pasteByMenu, pasteCopy, placePicture } from '../../elements/index.ts'
import { type ClipboardInput, formsOf, inputOf, isDrawnCopy, offerOf } from '../../lib/pastePayload/clipboardForms.ts'
import { type InsertTarget, pasteOffer } from '../../lib/pastePayload/insertOffer.ts'
import { DESIGN_TYPE } from '../../lib/pastePayload/ownTypes.ts'
import { TEXT_LINE } from './place.ts'
import type { DesignSession } from './session.ts'

/** By the elements that slides were given, so that the newest copy of all counts. */
const contents = new WeakMap<readonly SlideElement[], DesignContent>()

export function copyFromDesign(session: DesignSession, data?: DataTransfer | null): boolean {
  const { design, chosen } = session
  if (!chosen.length) return false
  const own = chosen as readonly DesignElement[]
  const content = contentOf(design, own)
  const portable = toSlideElements({ elements: [...own], ...(content.stories && { stories: content.stories }) })
  contents.set(portable, content)
  copySelection({ chosen: portable, size: session.size, refresh: () => session.refresh() }, data)
  data?.setData(DESIGN_TYPE, JSON.stringify({ v: 1, ...content }))
  return true
}

export function insertIntoDesign(session: DesignSession, content: DesignContent, at?: { x: number; y: number }): boolean {
  const made = insertContent(session.design, content, { at, kit: session.kit })
  if (!made) {
    session.tell(MASTER_REFUSES_STORIES)
    return false
  }
  return session.changeDesign(() => made.design, { selected: new Set(made.ids), story: null })
}

export function duplicateSelection(session: DesignSession): void {
  session.settle()
  insertIntoDesign(session, contentOf(session.design, session.chosen as readonly DesignElement[]))
}

/** What was copied last in this window. */
export function pasteLastCopy(session: DesignSession): boolean {
  const content = contents.get(copiedElements())
  return content ? insertIntoDesign(session, content) : pasteCopy(session)
}

/** More than this is no caption but something to be read, in columns. */
const LONG_TEXT = { words: 60, blocks: 4 }
function isLong(story: DesignText): boolean {
  const { words } = designTextStats(story)
  return words > LONG_TEXT.words || (story.blocks.length >= LONG_TEXT.blocks && words > LONG_TEXT.words / 3)
}

const UNMARKED: ReadonlySet<string> = new Set(['title', 'subtitle', 'paragraph'])

/** Markup tells headings and lists apart; without it, signs such as "#" and "-" do. */
export async function readStory(input: ClipboardInput): Promise<DesignText> {
  const forms = input.html.trim() ? await formsOf(input) : []
  const rich = pickBestForm(forms, ['docNodes'])
  const story = rich ? designTextOfNodes(rich.value) : { blocks: [] }
  if (story.blocks.some(({ kind }) => kind !== 'paragraph')) return story
  const plain = parsePlainText(input.text)
  const hasSigns = plain.blocks.some(({ kind }) => !UNMARKED.has(kind))
  // The markup may know of line ends that the words alone would run together.
  return hasSigns || story.blocks.length <= plain.blocks.length ? plain : parsePlainText(story.blocks.map(blockPlainText).join('\n\n'))
}

export function pourText(session: DesignSession, story: DesignText, lossy: readonly string[] = []): void {
  let storyId = ''
  const isPoured = session.changeDesign(
    (design) => {
      const poured = pourStory({ ...design, editingMasterId: null }, story, session.reflow)
      storyId = poured.storyId
      return poured.design
    },
    { selected: new Set() },
  )
  if (!isPoured) return
  const frames = session.design.pages.map(({ elements }) =>
    elements.filter((element) => 'storyId' in element && element.storyId === storyId),
  )
  const count = frames.flat().length
  const pages = frames.filter(({ length }) => length).length
  session.select(frames[session.design.activePage]?.slice(0, 1).map(({ id }) => id) ?? [])
  const place = `Your text runs through ${counted(count, 'frame')} on ${counted(pages, 'page')}. Double-click to write in it.`
  session.tell([place, ...lossy].join(' '))
}

/** A long text runs through columns, a short one stands in a frame of its own, and pictures are as large as the page allows. */
export function designTarget(session: DesignSession, at?: { x: number; y: number }): InsertTarget<'design'> {
  return {
    kind: 'design',
    size: session.size,
    theme: session.theme,
    insert(body) {
      const content = readContent(body)
      const [only, ...others] = content.elements
      if (!only) return false
      const story = others.length ? undefined : content.stories?.[storyIdOf(only) ?? '']
      if (only.type === 'image' && !others.length) {
        void placePicture(session, only.src, only.alt, at)
        return true
      }
      if (story && isLong(story) && session.design.editingMasterId === null) {
        pourText(session, story)
        return true
      }
      const middle = { x: session.size.w / 2, y: session.size.h / 2 }
      const isTable = only.type === 'table' && !others.length
      const own = isTable
        ? { ...content, elements: [{ ...only, w: Math.min(only.w, session.room.w) }] }
        : { ...content, elements: fitElements(content.elements as SlideElement[], session.size) as DesignElement[] }
      return insertIntoDesign(session, story ? looseText(session, content) : own, at ?? middle)
    },
  }
}

/** What was kept from a page comes as it was. */
export function snippetTarget(session: DesignSession, kind: SnippetKind): InsertTarget<'design'> {
  const target = designTarget(session)
  const middle = { x: session.size.w / 2, y: session.size.h / 2 }
  return kind === 'design' ? { ...target, insert: (body) => insertIntoDesign(session, readContent(body), middle) } : target
}

/** As large as words of this page are. */
function looseText({ size, theme, kit }: DesignSession, content: DesignContent): DesignContent {
  const fontSize = Math.max(14, Math.round(size.w * 0.03))
  const elements = toSlideElements(content, fontSize).map((element) => ({
    ...element,
    ...(element.type === 'text' && { lineHeight: TEXT_LINE }),
    fontFamily: kit.fontBody,
    w: Math.round(Math.min(element.w, 0.8 * size.w)),
    h: Math.round(Math.min(size.h, (element.h * fontSize) / theme.bodyStyle.fontSize)),
  }))
  return { elements: elements as DesignElement[] }
}

async function pasteInput(session: DesignSession, input: ClipboardInput): Promise<void> {
  const offer = await offerOf(input)
  const isOurs = Object.values(input.own ?? {}).some(Boolean)
  const target = designTarget(session)
  // Signs such as "#" and "[^1]" say what is what where there is no markup. Cells stay a table.
  if (!isOurs && input.text.trim() && session.design.editingMasterId === null && !offer.forms.some(({ kind }) => kind === 'rows')) {
    const story = await readStory(input)
    if (isLong(story)) {
      const { images } = tallyDocContent(pickBestForm(offer.forms, ['docNodes'])?.value ?? [])
      pourText(session, story, lossesOf([images > 0 && 'pictures']))
      return
    }
  }
  // What was copied on a page comes as it was.
  if (input.own?.design) target.insert = (body) => insertIntoDesign(session, readContent(body))
  if (offer.forms.length || offer.refused) await pasteOffer(offer, target)
  else pasteLastCopy(session)
}

/** Reads the event at once: its data is gone afterwards. */
export const pasteEvent = (session: DesignSession, data: DataTransfer): void => pasteRead(session, inputOf(data))
export const pasteIntoDesign = (session: DesignSession): Promise<void> =>
  pasteByMenu(session, { take: (input) => pasteRead(session, input), takeLast: () => pasteLastCopy(session) })

function pasteRead(session: DesignSession, input: ClipboardInput): void {
  if (input.pictures.length && !input.text && !isDrawnCopy(input.own)) void addPictures(session, input.pictures)
  else void pasteInput(session, input)
}
