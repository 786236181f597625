// The two things that home begins in a dialog over itself.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import type { ShortcutAction } from '../shortcuts/types.ts'

export const useHomeDialog = createWindowStore<{ open: ShortcutAction | null }>(() => ({ open: null }))
export const openHomeDialog = (open: ShortcutAction) => useHomeDialog.setState({ open })
export const closeHomeDialog = () => useHomeDialog.setState({ open: null })
