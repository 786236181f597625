import type { Slot } from '../../lib/view/slot.ts'
import { SettingsButton } from './SettingsButton.tsx'

export const slots: Slot[] = [{ name: 'settings', place: 'top-end', order: 60, component: SettingsButton }]
