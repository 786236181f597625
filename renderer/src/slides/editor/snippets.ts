// Elements that are kept to be used again, in this deck or elsewhere.

import { elementText, hasWords } from '../../../../shared/slides/text.ts'
import { elementsAtCorner } from '../../../../shared/snippets/corner.ts'
import { nameFromText } from '../../../../shared/snippets/summary.ts'
import { openSaveSnippet } from '../../snippets/index.ts'
import type { SlidesSession } from './session.ts'

export function saveSnippet(session: SlidesSession): void {
  const { chosen } = session
  openSaveSnippet({
    body: { kind: 'slide', elements: elementsAtCorner(chosen) },
    suggestedName: nameFromText(chosen.flatMap((element) => (hasWords(element) ? elementText(element) : [])).join('\n')),
    onClosed: () => session.focus(),
  })
}
