// Which of the small dialogs of the footer is open.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

type ShellDialogName = 'changelog' | 'terms' | 'help' | 'whats-new'

interface ShellDialog {
  dialog: ShellDialogName | null
  show(dialog: ShellDialogName): void
  hide(): void
}

export const useShellDialog = createWindowStore<ShellDialog>((set) => ({
  dialog: null,
  show: (dialog) => set({ dialog }),
  hide: () => set({ dialog: null }),
}))
