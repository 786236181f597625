// How an area adds a block to the settings: a file `*.block.tsx` anywhere below `renderer/src/` that exports `block`.
import type { ComponentType } from 'react'
import type { SettingsSection } from '../catalogue/settingsSections.ts'

export interface SettingsBlock {
  section: SettingsSection
  /** Lower comes first. */
  order: number
  component: ComponentType
}
