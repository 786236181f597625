// Documents that several people edit at once. The service behind them provides this while it is there.
import type { ComponentType } from 'react'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface LiveDraft {
  docType: string
  title: string
  /** JSON text. */
  body: string
}
export interface LiveDocumentServices {
  /** From then on it opens as the shared one. False when the service did not take it. */
  share(token: string, documentId: string): Promise<boolean>
  /** Notes those that were shared on another computer of this person. */
  findShared(token: string): Promise<void>
  /** Whether a document that was shared can be opened so now. */
  isStillShared(token: string, documentId: string, liveId: string): Promise<boolean>
  /** The live twin of an organisation's document; false when there can be none. */
  ensureForOrganisation(token: string, documentId: string, orgId: string, draft: LiveDraft): Promise<boolean>
  loadEditor(): Promise<{ default: ComponentType<{ liveDocId: string }> }>
}

const useServices = createWindowStore<{ services: LiveDocumentServices | null }>(() => ({ services: null }))
export function provideLiveDocuments(services: LiveDocumentServices | null) {
  useServices.setState({ services })
}
export const liveDocuments = (): LiveDocumentServices | null => useServices.getState().services
/** They come after the first screen. */
export const useLiveDocuments = (): LiveDocumentServices | null => useServices(({ services }) => services)
