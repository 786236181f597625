// The ground of the desk, the glass over it, and how icons are drawn.
import { Button } from '../../lib/kit/Button.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { ColourRow, Group, SettingRow, SliderRow, ToggleRow } from '../panel/pieces.tsx'
import styles from './Appearance.module.css'
import { useAppearance } from './appearanceStore.ts'
import { groundColours } from './apply.ts'
import { type AppearanceCustomisation, ICON_WEIGHTS } from './values.ts'

type Ground = AppearanceCustomisation['deskBgMode']
const grounds: { value: Ground; label: string }[] = [
  { value: 'default', label: 'Theme' },
  { value: 'solid', label: 'One colour' },
  { value: 'gradient', label: 'Gradient' },
]
const patterns: { value: AppearanceCustomisation['deskPattern']; label: string }[] = [
  { value: 'dots', label: 'Dots' },
  { value: 'grid', label: 'Grid' },
  { value: 'lines', label: 'Lines' },
  { value: 'plain', label: 'Plain' },
]
const weights = ICON_WEIGHTS.map(({ value, label }) => ({ value: String(value), label }))
const percent = (value: number) => `${Math.round(value * 100)}%`

function DeskSettings() {
  const { customization: look, setCustomization: set, resetCustomization, mode } = useAppearance()
  const { deskColor: colour, gradFrom: from, gradTo: to } = groundColours(look, mode)
  return (
    <>
      <Group
        title="Desk"
        end={
          <Button small tone="plain" onClick={resetCustomization} data-tip="Desk, glass and icons as they were at first">
            Reset
          </Button>
        }
      >
        <div className={`desk-paper ${styles.sample}`} aria-hidden="true" />
        <SettingRow label="Ground">
          <Segmented label="Ground of the desk" value={look.deskBgMode} options={grounds} onChange={(deskBgMode) => set({ deskBgMode })} />
        </SettingRow>
        {look.deskBgMode === 'solid' && (
          <ColourRow label="Colour" value={colour} onChange={(deskColor) => set({ deskColor })} testId="desk-color" />
        )}
        {look.deskBgMode === 'gradient' && (
          <>
            <ColourRow label="From" value={from} onChange={(gradFrom) => set({ gradFrom, gradTo: to })} testId="desk-gradient-from" />
            <ColourRow label="To" value={to} onChange={(gradTo) => set({ gradFrom: from, gradTo })} testId="desk-gradient-to" />
            <SliderRow
              label="Direction"
              value={look.gradAngle}
              min={0}
              max={360}
              step={15}
              format={(value) => `${value}°`}
              onChange={(gradAngle) => set({ gradAngle })}
            />
          </>
        )}
        <SettingRow label="Pattern">
          <Segmented
            label="Pattern of the desk"
            value={look.deskPattern}
            options={patterns}
            onChange={(deskPattern) => set({ deskPattern })}
          />
        </SettingRow>
      </Group>
      <Group title="Glass" text="Where the desk runs on behind the sidebar.">
        <SliderRow
          label="Blur"
          value={look.glassBlur}
          min={0}
          max={2}
          step={0.1}
          format={percent}
          onChange={(glassBlur) => set({ glassBlur })}
        />
        <SliderRow
          label="Opacity"
          value={look.glassOpacity}
          min={0.5}
          max={1.2}
          step={0.05}
          format={percent}
          onChange={(glassOpacity) => set({ glassOpacity })}
        />
      </Group>
      <Group title="Icons">
        <SettingRow label="Weight">
          <Segmented
            label="Weight of icons"
            value={String(look.iconWeight)}
            options={weights}
            onChange={(weight) => {
              const found = ICON_WEIGHTS.find(({ value }) => String(value) === weight)
              if (found) set({ iconWeight: found.value })
            }}
          />
        </SettingRow>
        <ToggleRow label="Filled" checked={look.iconFilled} onChange={(iconFilled) => set({ iconFilled })} />
      </Group>
    </>
  )
}

export const block: SettingsBlock = { section: 'appearance', order: 30, component: DeskSettings }
