// A design as a file, and pieces of it that are kept to be used again.
import { changeEverywhere } from '../../../../shared/design/changes.ts'
import { isTableCut } from '../../../../shared/design/checks/preflight.ts'
import { atCorner, contentOf } from '../../../../shared/design/copies.ts'
import { type DesignText, storyPlainText } from '../../../../shared/design/text.ts'
import { storyIdOf } from '../../../../shared/design/threads.ts'
import type { DesignBody, DesignElement } from '../../../../shared/design/types.ts'
import { elementText, hasWords } from '../../../../shared/slides/text.ts'
import { nameFromText } from '../../../../shared/snippets/summary.ts'
import { embedsAsPictures, GREY_BOX, NO_SELECTION } from '../../elements/index.ts'
import { api } from '../../lib/api/index.ts'
import { openSaveSnippet } from '../../snippets/index.ts'
import type { DesignSession } from './session.ts'

const NO_BLEED = 'It has no bleed: where colour runs to the edge, the cut can leave a white line. “Margins, columns & layers…” sets one.'

export type DesignFile = 'png' | 'pdf' | 'print'

/** Whoever sends a newsletter to print has to know that its last lines are not in it. */
export function missingWords(design: DesignBody, file: DesignFile): string {
  const { pages, activePage } = design
  const shown = file === 'png' ? pages.slice(activePage, activePage + 1) : pages
  const isCut = shown.some(({ elements }) => elements.some((element) => 'overset' in element && element.overset))
  if (isCut) return '. The end of a story is missing in it: its last frame is full.'
  if (shown.some(({ elements }) => elements.some((element) => isTableCut(design, element))))
    return '. A part of a table is missing in it: the table runs past its page.'
  if (shown.some(({ elements }) => elements.some(({ type }) => type === 'widget'))) return `. ${GREY_BOX}`
  return file === 'print' && !design.bleed ? `. ${NO_BLEED}` : ''
}

/** As files and paper have it. */
export async function shownDesign(design: DesignBody): Promise<DesignBody> {
  const draw = await embedsAsPictures([...design.pages, ...(design.masters ?? [])].flatMap(({ elements }) => elements))
  return changeEverywhere(design, draw)
}

export async function exportDesignFile(session: DesignSession, title: string, file: DesignFile): Promise<void> {
  session.settle()
  session.store.setState({ busy: 'Exporting…' })
  try {
    const printMarks = file === 'print'
    const design = await shownDesign(session.design)
    const answer = await api.design.export({
      design,
      title,
      format: file === 'png' ? 'png' : 'pdf',
      printMarks,
    })
    const missing = missingWords(design, file)
    if (answer.ok) session.tell(`Saved ${answer.path}${missing}`, missing ? 12_000 : undefined)
    else if (answer.error) session.tell(answer.error)
  } catch (fault) {
    session.tell(`The design could not be saved as a file: ${fault instanceof Error ? fault.message : String(fault)}`)
  } finally {
    session.store.setState({ busy: null })
  }
}

const wordsOf = (elements: readonly DesignElement[], stories: Readonly<Record<string, DesignText>> = {}): string[] =>
  elements.flatMap((element) => {
    if (!hasWords(element)) return []
    const story = stories[storyIdOf(element) ?? '']
    const text = story ? storyPlainText(story) : elementText(element)
    return text.trim() ? [text.trim()] : []
  })

export function saveDesignSnippet(session: DesignSession): void {
  const elements = session.chosen as readonly DesignElement[]
  if (!elements.length) {
    session.tell(NO_SELECTION)
    return
  }
  const content = atCorner(contentOf(session.design, elements))
  const words = wordsOf(content.elements, content.stories).join('\n')
  openSaveSnippet({
    body: { kind: 'design', ...content },
    suggestedName: nameFromText(words) || (elements.length > 1 ? `${elements.length} design elements` : 'Design element'),
    onClosed: () => session.focus(),
  })
}
