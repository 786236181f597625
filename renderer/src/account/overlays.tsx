import { isSignInAsked, useAccountStore } from '../lib/stores/account.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useVerifyStore } from './verifyStore.ts'

export const overlays: Overlay[] = [
  // Above the settings, from which one signs out.
  { name: 'sign-in-gate', layer: 'overlay', load: () => import('./Gate.tsx'), useOpen: () => useAccountStore(isSignInAsked) },
  {
    name: 'sign-in',
    layer: 'dialog',
    load: () => import('./SignInDialog.tsx'),
    useOpen: () => useSignInPromptStore((state) => state.open),
  },
  { name: 'verify-email', layer: 'dialog', load: () => import('./VerifyDialog.tsx'), useOpen: () => useVerifyStore((state) => state.open) },
]
