// Something cited, looked at without leaving what one is doing.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export type PeekTarget = { kind: 'widget'; widgetId: string } | { kind: 'table'; tableId: string } | { kind: 'email'; uid: number }
interface SourcePeekStore {
  target: PeekTarget | null
  /** The title that the citation gave it. */
  label: string | null
  close(): void
}
export const useSourcePeekStore = createWindowStore<SourcePeekStore>((set) => ({
  target: null,
  label: null,
  close: () => set({ target: null, label: null }),
}))
export const peekAt = (target: PeekTarget, label: string | null): void => useSourcePeekStore.setState({ target, label })
