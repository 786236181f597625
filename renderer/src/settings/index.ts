// What other areas use of the settings.
export { useAppearance } from './appearance/appearanceStore.ts'
export { useDensity } from './appearance/density.ts'
export { revealWithRipple } from './appearance/revealWithRipple.ts'
export { stepUiZoom, useUiZoom } from './appearance/uiZoom.ts'
export { crashReportsAllowed, usageSummaryAllowed } from './privacy/switches.ts'
