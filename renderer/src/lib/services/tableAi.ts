// Asks a table on the desk to open its suggestions for rows. It waits until the table is drawn.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface Wish {
  widgetId: string
  /** What the rows are to be about, as far as that was said. */
  prompt: string
}
export const useTableAiWish = createWindowStore<{ wish: Wish | null }>(() => ({ wish: null }))
export const suggestTableRows = (widgetId: string, prompt = '') => useTableAiWish.setState({ wish: { widgetId, prompt } })
