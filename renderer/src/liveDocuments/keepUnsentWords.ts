// Somebody writes without a line in a document that is taken from them meanwhile: what never reached the others stays with them.
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import type { LiveDocument } from './liveDocument.ts'
import { forgetUnsent, type UnsentBody } from './unsent.ts'

/** The editor that goes and the line that is back may find the same words. */
const keeping = new Set<string>()

export async function keepAsOwn(liveId: string, { docType, title, body }: Omit<UnsentBody, 'accountId'>): Promise<void> {
  if (keeping.has(liveId)) return
  keeping.add(liveId)
  const name = `${title || 'Untitled'} (my changes)`
  try {
    const { id } = await api.documents.create({ docType, title: name, body })
    forgetUnsent(liveId)
    await useDocumentsStore.getState().refresh()
    const open = { label: 'Open it', run: () => useViewStore.getState().goDocument(id) }
    showNotice({ text: `What you had not sent yet is in “${name}”, a document of your own.`, icon: 'description', action: open })
  } catch (error) {
    console.error('[live documents] unsent words were not kept:', error)
    showNotice({ text: 'What you had not sent yet could not be kept.', icon: 'error' })
  } finally {
    keeping.delete(liveId)
  }
}

/** Its editor goes at this moment, and writes what was just being typed. */
export async function keepOpenAsOwn({ id, title }: LiveDocMeta, live: LiveDocument): Promise<void> {
  await new Promise((done) => setTimeout(done))
  await keepAsOwn(id, { docType: live.docType, title, body: await live.stored() })
}
