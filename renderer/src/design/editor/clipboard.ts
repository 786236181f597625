// Copies of elements with their stories. Slides get them in a form of their own, and whatever comes from elsewhere becomes part of the page.
import { contentOf, type DesignContent, insertContent, MASTER_REFUSES_STORIES, readContent } from '../../../../shared/design/copies.ts'
import { designTextOfNodes, toSlideElements } from '../../../../shared/design/interchange.ts'
import { type DesignText, designTextStats, parsePlainText } from '../../../../shared/design/text.ts'
import { pourStory } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { pickBestForm } from '../../../../shared/interchange/forms.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { copiedElements, copySelection, pasteCopy, pasteFrom } from '../../elements/index.ts'
import { type ClipboardInput, DESIGN_TYPE, ELEMENTS_TYPE, formsOf, inputOf } from '../../lib/pastePayload/clipboardForms.ts'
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
  copySelection({ chosen: portable, refresh: () => session.refresh() }, data)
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

/** From a menu, which reaches no clipboard. */
export function pasteIntoDesign(session: DesignSession): boolean {
  const content = contents.get(copiedElements())
  return content ? insertIntoDesign(session, content) : pasteCopy(session)
}

/** More than this is no caption but something to be read, in columns. */
const LONG_TEXT = { words: 60, blocks: 4 }

async function storyOf(input: ClipboardInput): Promise<DesignText | null> {
  const isOurs = Object.values(input.own ?? {}).some(Boolean)
  if (isOurs || input.pictures.length || !input.text.trim()) return null
  // Cells stay a table.
  const forms = await formsOf(input)
  if (forms.some(({ kind }) => kind === 'rows')) return null
  const story = await readStory(input)
  const { words } = designTextStats(story)
  return words > LONG_TEXT.words || (story.blocks.length >= LONG_TEXT.blocks && words > LONG_TEXT.words / 3) ? story : null
}

/** Markup tells headings and lists apart; without it, signs such as "#" and "-" do. */
export async function readStory(input: ClipboardInput): Promise<DesignText> {
  const forms = input.html.trim() ? await formsOf(input) : []
  const rich = pickBestForm(forms, ['docNodes'])
  const story = rich ? designTextOfNodes(rich.value) : { blocks: [] }
  const isPlain = story.blocks.every(({ kind }) => kind === 'paragraph')
  return isPlain ? parsePlainText(input.text) : story
}

export function pourText(session: DesignSession, story: DesignText): void {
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
  session.tell(
    `Your text runs through ${count} frame${count === 1 ? '' : 's'} on ${pages} page${pages === 1 ? '' : 's'}. Double-click to write in it.`,
  )
}

/** Reads the event at once: its data is gone afterwards. */
export function pasteEvent(session: DesignSession, data: DataTransfer): void {
  const own = parseJson(data.getData(DESIGN_TYPE))
  if (isObject(own) && Array.isArray(own.elements)) {
    insertIntoDesign(session, readContent(own as Parameters<typeof readContent>[0]))
    return
  }
  if (data.getData(ELEMENTS_TYPE) || session.design.editingMasterId !== null) {
    pasteFrom(session, data)
    return
  }
  const input = inputOf(data)
  // The event is over before the text is read: what a short one needs is kept in a transfer of our own.
  const kept = new DataTransfer()
  for (const type of data.types) if (type !== 'Files') kept.setData(type, data.getData(type))
  for (const file of data.files) kept.items.add(file)
  void storyOf(input).then((story) => (story ? pourText(session, story) : pasteFrom(session, kept)))
}
