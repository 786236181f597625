// The window looks as it was left, from its first frame on.
import { api } from '../../lib/api/index.ts'
import { startAppearance } from './appearanceStore.ts'
import { applyDensity, useDensity } from './density.ts'
import { applyZoom, stepUiZoom, useUiZoom } from './uiZoom.ts'

export function applyStoredAppearance(): () => void {
  applyDensity(useDensity.getState().density)
  return startAppearance()
}

export function applyStoredZoom(): () => void {
  applyZoom(useUiZoom.getState().factor)
  return api.app.onZoom(stepUiZoom)
}
