import type { Overlay } from '../lib/view/overlay.ts'
import { useNudgeDue } from './InviteColleagueNudge.tsx'
import { useOnboardingStore } from './onboardingStore.ts'
import { useWelcome } from './welcome.ts'

export const overlays: Overlay[] = [
  {
    name: 'tour',
    layer: 'overlay',
    load: () => import('./OnboardingStepTour.tsx'),
    useOpen: () => useOnboardingStore((state) => state.activeModuleId !== null),
  },
  {
    name: 'feature-spotlight',
    layer: 'floating-card',
    load: () => import('./FeatureSpotlightPopup.tsx'),
    useOpen: () => useOnboardingStore((state) => state.pendingFeatureId !== null),
  },
  { name: 'tours', layer: 'dialog', load: () => import('./ToursHub.tsx'), useOpen: () => useOnboardingStore((state) => state.isHubOpen) },
  { name: 'welcome', layer: 'dialog', load: () => import('./WelcomeDialog.tsx'), useOpen: () => useWelcome((state) => state.isOpen) },
  { name: 'invite-nudge', layer: 'floating-card', load: () => import('./InviteColleagueNudge.tsx'), useOpen: useNudgeDue },
]
