// Widgets that another view of the desk shows whole at this moment. Their frames on the canvas go for that time.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const useShownApart = createWindowStore<{ ids: readonly string[] }>(() => ({ ids: [] }))
export const setShownApart = (ids: readonly string[]) => useShownApart.setState({ ids })
