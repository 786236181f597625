// Documents that several people edit at once. The service behind them provides this while it is there.
import type { ComponentType } from 'react'

interface LiveDraft {
  docType: string
  title: string
  /** JSON text. */
  body: string
}
export interface LiveDocumentServices {
  create(token: string, draft: LiveDraft): Promise<{ id: string } | null>
  /** The live twin of an organisation's document; false when there can be none. */
  ensureForOrganisation(token: string, documentId: string, orgId: string, draft: LiveDraft): Promise<boolean>
  loadEditor(): Promise<{ default: ComponentType<{ liveDocId: string }> }>
}

let services: LiveDocumentServices | null = null
export function provideLiveDocuments(next: LiveDocumentServices | null) {
  services = next
}
export const liveDocuments = (): LiveDocumentServices | null => services
