// Whether the list of shortcuts is open.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export const useShortcutsOverlay = createWindowStore<{ open: boolean }>(() => ({ open: false }))
export const openShortcuts = () => useShortcutsOverlay.setState({ open: true })
export const closeShortcuts = () => useShortcutsOverlay.setState({ open: false })
