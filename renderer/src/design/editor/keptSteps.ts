// The steps of designs that were open a moment ago.
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { changeEverywhere, goToPage } from '../../../../shared/design/changes.ts'
import type { DesignBody, DesignElement } from '../../../../shared/design/types.ts'
import { sameBody } from '../../lib/documentSaver/sameBody.ts'
import { KeptSteps } from '../../lib/documents/keptSteps.ts'
import type { DesignMemory } from './session.ts'

export const keptDesigns = new KeptSteps<DesignMemory>()

/** Lines are laid anew with every font that arrives, and turning a page is no change. */
function withoutLines(element: DesignElement): DesignElement {
  if (element.type !== 'text') return element
  const { flowLines: _, overset: __, ...rest } = element
  return rest
}
const plain = (design: DesignBody): DesignBody => goToPage(changeEverywhere({ ...design, editingMasterId: null }, withoutLines), 0)

/** `design` as it is stored now. */
export function recallDesign(documentId: string, design: DesignBody): DesignMemory | undefined {
  return keptDesigns.recall(documentId, (memory) => sameBody(plain(normalizeDesignBody(memory.design)), plain(design)))
}
