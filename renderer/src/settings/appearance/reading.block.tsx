// What makes the window easier to read: font, room between things, and the size of everything.
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, SettingRow } from '../panel/pieces.tsx'
import styles from './Appearance.module.css'
import { useAppearance } from './appearanceStore.ts'
import { useDensity } from './density.ts'
import { stepUiZoom, UI_ZOOM, useUiZoom } from './uiZoom.ts'
import type { Density, FontChoice } from './values.ts'

const fonts: { value: FontChoice; label: string }[] = [
  { value: 'system', label: 'System' },
  { value: 'atkinson', label: 'Atkinson Hyperlegible' },
  { value: 'lexend', label: 'Lexend' },
]
const densities: { value: Density; label: string }[] = [
  { value: 'compact', label: 'Compact' },
  { value: 'comfortable', label: 'Comfortable' },
  { value: 'roomy', label: 'Roomy' },
]

function ReadingSettings() {
  const font = useAppearance((state) => state.font)
  const { density, setDensity } = useDensity()
  const { factor } = useUiZoom()
  return (
    <Group title="Text and size">
      <SettingRow label="Font" description="Atkinson Hyperlegible and Lexend keep similar letters apart.">
        <Segmented label="Font" value={font} options={fonts} onChange={useAppearance.getState().setFont} />
      </SettingRow>
      <SettingRow label="Density" description="The room that rows, buttons and cards take.">
        <Segmented label="Density" value={density} options={densities} onChange={setDensity} />
      </SettingRow>
      <SettingRow label="Size of the interface">
        <span className={styles.zoom}>
          <IconButton icon="remove" label="Smaller" disabled={factor <= UI_ZOOM.least} onClick={() => stepUiZoom('out')} />
          <output aria-label="Size of the interface" data-testid="ui-zoom">
            {Math.round(factor * 100)}%
          </output>
          <IconButton icon="add" label="Larger" disabled={factor >= UI_ZOOM.most} onClick={() => stepUiZoom('in')} />
          <IconButton icon="restart_alt" label="Actual size" disabled={factor === 1} onClick={() => stepUiZoom('reset')} />
        </span>
      </SettingRow>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'appearance', order: 20, component: ReadingSettings }
