import type { ReactNode } from 'react'
import { CANVAS_NAV_RANGES, type CanvasNavPrefs, resetCanvasNavPrefs, updateCanvasNavPrefs, useCanvasNavPrefs } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, SliderRow, ToggleRow } from '../panel/pieces.tsx'
import styles from './Canvas.module.css'
import { PreviewPad } from './PreviewPad.tsx'

type Names<T> = { [K in keyof CanvasNavPrefs]: CanvasNavPrefs[K] extends T ? K : never }[keyof CanvasNavPrefs]
const times = (value: number) => `${value.toFixed(1)}×`
const percent = (value: number) => `${Math.round(value * 100)}%`
const scrollKey = api.platform === 'darwin' ? '⌘' : 'Ctrl'

interface RowProps<K> {
  name: K
  label: string
  text: string
  disabled?: boolean
}
function Toggle({ name, label, text, disabled }: RowProps<Names<boolean>>) {
  const checked = useCanvasNavPrefs()[name]
  const onChange = (on: boolean) => updateCanvasNavPrefs({ [name]: on })
  return <ToggleRow {...{ label, checked, onChange, disabled }} description={text} />
}
function Slider({ name, label, text, disabled }: RowProps<Names<number>>) {
  const value = useCanvasNavPrefs()[name]
  const [min, max] = CANVAS_NAV_RANGES[name] ?? [0, 1]
  return (
    <SliderRow
      {...{ label, value, min, max, disabled }}
      description={text}
      step={name === 'glide' || name === 'navZoom' ? 0.05 : 0.1}
      format={name === 'glide' ? percent : times}
      onChange={(next) => updateCanvasNavPrefs({ [name]: next })}
    />
  )
}
const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className={styles.part}>
    <h4>{title}</h4>
    {children}
  </div>
)

function CanvasSettings() {
  const { dragPanEnabled, momentumEnabled, edgePanEnabled } = useCanvasNavPrefs()
  const noDrag = !dragPanEnabled
  const noGlide = noDrag || !momentumEnabled
  return (
    <Group
      title="Canvas navigation"
      testId="canvas-navigation"
      end={
        <Button small tone="plain" onClick={resetCanvasNavPrefs} data-tip="Reset all navigation settings to defaults">
          Reset
        </Button>
      }
    >
      <PreviewPad />
      <Note>Flick the dot — it slingshots and glides exactly like your canvas. (Auto-demos when idle.)</Note>
      <Part title="Click-drag pan">
        <Toggle name="dragPanEnabled" label="Drag the canvas to pan" text="Press an empty part of the desk and drag to move the camera." />
        <Slider
          name="dragSensitivity"
          label="Sensitivity"
          text="How far the camera moves for a given drag. 1× tracks your cursor exactly."
          disabled={noDrag}
        />
        <Toggle
          name="momentumEnabled"
          label="Momentum (slingshot)"
          text="Keep gliding after you let go instead of stopping dead."
          disabled={noDrag}
        />
        <Slider
          name="slingshot"
          label="Slingshot strength"
          text="How hard a flick launches the camera. Higher = flings further."
          disabled={noGlide}
        />
        <Slider
          name="glide"
          label="Glide"
          text="How long it coasts before settling. Low = stops soon, high = drifts a while."
          disabled={noGlide}
        />
        <Toggle
          name="sonarOnGrab"
          label="Sonar feedback on grab"
          text="A soft sonar ping + pulse ring when you grab the canvas."
          disabled={noDrag}
        />
      </Part>
      <Part title="Edge pan">
        <Toggle
          name="edgePanEnabled"
          label="Pan when the cursor nears an edge"
          text="Move the mouse to the edge of the desk and the camera scrolls that way."
        />
        <Slider
          name="edgePanSpeed"
          label="Edge-pan speed"
          text="How fast the camera scrolls when the cursor is at the very edge."
          disabled={!edgePanEnabled}
        />
      </Part>
      <Part title="Trackpad & zoom">
        <Slider
          name="wheelSensitivity"
          label="Two-finger / wheel pan speed"
          text="Sensitivity of trackpad swipe and mouse-wheel panning."
        />
        <Slider name="zoomSensitivity" label="Zoom speed" text={`How fast ${scrollKey}-scroll / pinch zooms toward the cursor.`} />
        <Slider
          name="navZoom"
          label="Arrow-key zoom"
          text="How large a work widget is made when you arrow to it. 1× keeps it at its designed size; higher fills more of the screen. A work widget too big to fit is always zoomed out to fit."
        />
      </Part>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'advanced', order: 70, component: CanvasSettings }
