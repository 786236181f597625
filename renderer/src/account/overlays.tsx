import { cloudEndpoints } from '../lib/cloud/endpoints.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useVerifyStore } from './verifyStore.ts'

/** Without a service there is nothing to sign in to, and nobody is asked. */
const isAsked = (state: ReturnType<typeof useAccountStore.getState>) =>
  state.bootStatus === 'ready' &&
  !state.sessionToken &&
  !state.offlineSession &&
  state.skippedAt === null &&
  !state.anonymousAllowed &&
  state.ended === null &&
  cloudEndpoints.httpUrl !== ''

export const overlays: Overlay[] = [
  // Above the settings, from which one signs out.
  { name: 'sign-in-gate', layer: 'overlay', load: () => import('./Gate.tsx'), useOpen: () => useAccountStore(isAsked) },
  {
    name: 'sign-in',
    layer: 'dialog',
    load: () => import('./SignInDialog.tsx'),
    useOpen: () => useSignInPromptStore((state) => state.open),
  },
  { name: 'verify-email', layer: 'dialog', load: () => import('./VerifyDialog.tsx'), useOpen: () => useVerifyStore((state) => state.open) },
]
