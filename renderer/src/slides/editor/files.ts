// Decks as files of other programs.
import { migrateSlidesBody } from '../../../../shared/slides/deck.ts'
import { api } from '../../lib/api/index.ts'
import type { SlidesSession } from './session.ts'

const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)

export async function exportDeck(session: SlidesSession, title: string, format: 'pptx' | 'pdf'): Promise<void> {
  try {
    const answer = await api.slides.export({ body: session.state.deck, title: title || 'Untitled deck', format })
    if (!answer.ok && answer.error) session.tell(answer.error)
  } catch (fault) {
    session.tell(`The deck could not be saved as a file: ${messageOf(fault)}`)
  }
}

/** The slides of the file follow the open one. */
export async function importPptx(session: SlidesSession): Promise<void> {
  try {
    const answer = await api.slides.import()
    if (!answer.ok) return answer.error ? session.tell(answer.error) : undefined
    const { slides } = migrateSlidesBody(answer.body)
    const { deck, index } = session.state
    const taken = new Set(deck.slides.map(({ id }) => id))
    const fresh = slides.map((slide, at) =>
      taken.has(slide.id) ? { ...slide, id: `${slide.id}-${Date.now().toString(36)}-${at}` } : slide,
    )
    session.changeDeck({ ...deck, slides: deck.slides.toSpliced(index + 1, 0, ...fresh) }, { index: index + 1, selected: new Set() })
    const { skippedShapes = 0 } = answer
    if (skippedShapes)
      session.tell(skippedShapes === 1 ? '1 shape could not be imported.' : `${skippedShapes} shapes could not be imported.`)
  } catch (fault) {
    session.tell(`The file could not be read: ${messageOf(fault)}`)
  }
}
