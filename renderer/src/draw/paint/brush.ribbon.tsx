// The brush and its settings.
import { BRUSH_PRESETS, type BrushSettings, brushWithColour } from '../../../../shared/draw/paint/brushes.ts'
import { BarColorSwatch, BarGroup, BarToggle } from '../../editorKit/index.ts'
import { NamedNumber } from '../controls/NamedNumber.tsx'
import { PALETTE } from '../controls/palette.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { commandKeyLabel } from '../keys/keyMap.ts'
import { useDraw } from '../shell/controls.tsx'
import { MOST_BRUSH } from './brush.commands.ts'

/** Shown in hundredths. */
const PARTS: readonly (readonly [
  name: string,
  label: string,
  field: 'opacity' | 'flow' | 'hardness' | 'grain' | 'jitter' | 'spacing',
  least: number,
  most: number,
])[] = [
  ['Opacity', 'Opacity', 'opacity', 1, 100],
  ['Flow', 'Flow', 'flow', 1, 100],
  ['Hard', 'Hardness', 'hardness', 0, 100],
  ['Grain', 'Grain', 'grain', 0, 100],
  ['Scatter', 'Scatter', 'jitter', 0, 100],
  ['Gap', 'Spacing', 'spacing', 2, 60],
]

function BrushControls({ editor }: { editor: DrawEditor }) {
  const brush = useDraw(editor, (state) => state.brush)
  const set = (change: Partial<BrushSettings>) => editor.run('brush.set', change)
  const keys = [commandKeyLabel('brush.smaller') ?? '[', commandKeyLabel('brush.larger') ?? ']'].join(' and ')
  const part = ([name, label, field, min, max]: (typeof PARTS)[number]) => (
    <NamedNumber
      key={field}
      name={name}
      label={label}
      value={Math.round(brush[field] * 100)}
      min={min}
      max={max}
      suffix="%"
      width={38}
      onChange={(percent) => set({ [field]: percent / 100 })}
    />
  )
  return (
    <>
      <BarGroup label="Brush presets">
        {BRUSH_PRESETS.map((preset) => (
          <BarToggle
            key={preset.id}
            icon={preset.icon}
            label={`${preset.name} — ${preset.blurb}`}
            pressed={brush.id === preset.id}
            onChange={() => set(brushWithColour(preset, brush.color))}
          />
        ))}
      </BarGroup>
      <BarGroup label="Brush settings">
        <BarColorSwatch
          icon="palette"
          label="Brush colour"
          testid="draw-brush-colour"
          value={brush.color}
          palette={PALETTE}
          onChange={(color) => color && set({ color })}
        />
        <NamedNumber
          name="Size"
          label={`Size (${keys})`}
          value={Math.round(brush.size)}
          min={1}
          max={MOST_BRUSH}
          suffix="px"
          width={40}
          onChange={(size) => set({ size })}
        />
        {PARTS.slice(0, 3).map(part)}
      </BarGroup>
      <BarGroup label="Texture and dynamics">
        {PARTS.slice(3).map(part)}
        <NamedNumber
          name="Angle"
          label="Angle"
          value={Math.round(brush.angle)}
          suffix="°"
          width={38}
          onChange={(angle) => set({ angle })}
        />
        <BarToggle
          icon="stylus"
          label="Pressure changes the size"
          pressed={brush.pressureSize}
          onChange={(pressureSize) => set({ pressureSize })}
        />
      </BarGroup>
    </>
  )
}
export default {
  id: 'brush',
  tab: 'home',
  order: 0,
  whilePainting: true,
  render: (editor) => <BrushControls editor={editor} />,
} satisfies DrawRibbonGroup
