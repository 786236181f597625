// Elements that are kept to be used again, in this deck or another.
import type { Snippet } from '../../../../shared/records/snippet.ts'
import { isSlideElement } from '../../../../shared/slides/deck.ts'
import { elementText } from '../../../../shared/slides/text.ts'
import { addCopies, NO_SELECTION } from '../../elements/index.ts'
import { api } from '../../lib/api/index.ts'
import { askForText } from '../../lib/prompt/prompts.ts'
import type { SlidesSession } from './session.ts'

const elementsOf = ({ body }: Snippet) => (body.kind === 'slide' ? body.elements.filter(isSlideElement) : [])

export const snippetWords = (snippet: Snippet): string =>
  elementsOf(snippet)
    .flatMap((element) => (element.type === 'text' ? elementText(element) : []))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()

export async function saveSnippet(session: SlidesSession): Promise<void> {
  const elements = session.chosen
  if (!elements.length) return session.tell(NO_SELECTION)
  const [first] = elements.flatMap((element) => (element.type === 'text' ? elementText(element).trim().split('\n') : []))
  const name = await askForText({ title: 'Save as snippet', initial: first?.slice(0, 60) ?? '', confirmLabel: 'Save snippet' })
  if (!name?.trim()) return
  try {
    const answer = await api.snippets.create({ kind: 'slide', name: name.trim(), body: { kind: 'slide', elements: [...elements] } })
    session.tell(answer.ok ? `Saved “${answer.snippet.name}”. Insert it in any deck with Insert, Insert snippet.` : answer.error)
  } catch (fault) {
    console.error('[slides] a snippet could not be saved', fault)
    session.tell('The snippet could not be saved.')
  }
}

/** A copy: later changes to the saved one do not reach it. */
export function insertSnippet(session: SlidesSession, snippet: Snippet): void {
  if (addCopies(session, elementsOf(snippet))) api.snippets.recordUse(snippet.id).catch(() => undefined)
  else session.tell(`There is nothing in “${snippet.name}” that a slide can show.`)
}
