// Asks which widgets of a desk a new template takes, from wherever that is offered.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface SaveTemplateRequest {
  deskId: string
  /** "task-done": right after the work on the desk was finished. */
  context: 'toolbar' | 'task-done'
}
interface SaveTemplate {
  request: SaveTemplateRequest | null
  close(): void
}
export const useSaveTemplateStore = createWindowStore<SaveTemplate>((set) => ({ request: null, close: () => set({ request: null }) }))
export const askToSaveTemplate = (request: SaveTemplateRequest) => useSaveTemplateStore.setState({ request })
