// What fills the screen beside the conversation: a question without a subject is about it.
import type { OpenContent } from '../../../../shared/assistant/types.ts'
import { settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { assistantHands } from '../../lib/services/assistantHands.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export async function openContent(): Promise<OpenContent | null> {
  const { view } = useViewStore.getState()
  if (view.kind === 'document') {
    // What is still being typed belongs to the question.
    await settleDocument(view.documentId)
    return { kind: 'document', id: view.documentId }
  }
  if (view.kind === 'project-dashboard') return { kind: 'plan', id: view.projectId }
  const uid = view.kind === 'mail' ? await assistantHands().openMail?.() : null
  return uid ? { kind: 'mail', id: String(uid) } : null
}
