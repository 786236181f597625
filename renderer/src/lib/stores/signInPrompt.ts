// Asks for the sign-in dialog from anywhere.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

interface SignInPrompt {
  open: boolean
  requestOpen(): void
  close(): void
}

export const useSignInPromptStore = createWindowStore<SignInPrompt>((set) => ({
  open: false,
  requestOpen: () => set({ open: true }),
  close: () => set({ open: false }),
}))
