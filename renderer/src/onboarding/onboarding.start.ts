import { useAccountStore } from '../lib/stores/account.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { runFirstSignInEffects } from './firstSignIn.ts'
import { useOnboardingStore } from './onboardingStore.ts'
import { FIRST_TOUR } from './tours.ts'

export function openToursOnRequest(): void {
  addEventListener('zv:onboarding-hub', () => useOnboardingStore.setState({ isHubOpen: true }))
}

export function followFirstSignIn(): void {
  runFirstSignInEffects()
  useAccountStore.subscribe(runFirstSignInEffects)
}

/** Whoever has desks already knows their way. */
export async function offerFirstTour(): Promise<void> {
  if (FIRST_TOUR in useOnboardingStore.getState().completed) return
  await useNodeStore.getState().refresh()
  const hasDesk = () => useNodeStore.getState().nodes.some(({ kind }) => kind === 'task')
  if (hasDesk()) return
  useOnboardingStore.setState({ pendingFeatureId: FIRST_TOUR })
  const end = useNodeStore.subscribe(() => {
    if (!hasDesk()) return
    end()
    if (useOnboardingStore.getState().pendingFeatureId === FIRST_TOUR) useOnboardingStore.setState({ pendingFeatureId: null })
  })
}
