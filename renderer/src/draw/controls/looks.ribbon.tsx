// Paints, strength and blending: of what is selected, and of the next shape while nothing is.
import { DRAW_BLEND_MODES } from '../../../../shared/draw/doc/colours.ts'
import { NO_PAINT } from '../../../../shared/draw/doc/paints.ts'
import type { DrawNode, DrawPaint, DrawStroke } from '../../../../shared/draw/doc/types.ts'
import { BarGroup, BarNumberInput, BarSelect } from '../../editorKit/index.ts'
import type { StrokePatch } from '../commands/looks.commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import type { DrawStudioState } from '../core/state.ts'
import { useDraw } from '../shell/controls.tsx'
import { blendWords } from './blendLabel.ts'
import { NamedNumber } from './NamedNumber.tsx'
import { DrawPaintControl } from './PaintControl.tsx'
import styles from './paint.module.css'
import { currentFill, currentStroke, selectedObjects, selectionSuffix } from './selectionReads.ts'

export const NOTHING_SELECTED = 'Select something first.'
const NO_STROKE = 'There is no stroke yet. Choose its colour first.'
const whenNot = (holds: boolean, disabledReason: string) => (holds ? {} : { disabled: true, disabledReason })

/** What all selected objects have in common. */
function sharedBy<Value>(state: DrawStudioState, read: (object: Exclude<DrawNode, { type: 'opaque' }>) => Value): Value | undefined {
  const values = new Set(selectedObjects(state).flatMap((object) => (object.type === 'opaque' ? [] : [read(object)])))
  return values.size === 1 ? [...values][0] : undefined
}
const strengthOf = (state: DrawStudioState) => sharedBy(state, ({ opacity = 1 }) => Math.round(opacity * 100))
const hasSelection = (state: DrawStudioState) => selectedObjects(state).length > 0
const blendOf = (state: DrawStudioState) => sharedBy(state, ({ blend = 'normal' }) => blend) ?? (hasSelection(state) ? '' : 'normal')

function Looks({ editor }: { editor: DrawEditor }) {
  const fill = useDraw(editor, currentFill)
  const stroke = useDraw(editor, currentStroke)
  const suffix = useDraw(editor, selectionSuffix)
  const opacity = useDraw(editor, strengthOf)
  const blend = useDraw(editor, blendOf)
  const isSelected = useDraw(editor, hasSelection)
  const patchStroke = (patch: StrokePatch) => editor.run('object.strokePatch', patch)
  const paintStroke = (paint: DrawPaint) => (paint.type === 'none' ? editor.run('object.stroke') : patchStroke({ paint }))
  return (
    <>
      <BarGroup label="Fill and stroke">
        <DrawPaintControl
          editor={editor}
          label={`Fill${suffix}`}
          icon="format_color_fill"
          testid="draw-fill"
          paint={fill}
          onChange={(paint) => editor.run('object.fill', paint)}
        />
        <DrawPaintControl
          editor={editor}
          label={`Stroke${suffix}`}
          icon="border_color"
          testid="draw-stroke"
          paint={stroke?.paint ?? NO_PAINT}
          onChange={paintStroke}
        >
          <StrokeStyle stroke={stroke} onChange={patchStroke} />
        </DrawPaintControl>
        <BarNumberInput
          label="Stroke width"
          testid="draw-stroke-width"
          value={stroke?.width}
          min={0.1}
          step={0.5}
          width={36}
          suffix="px"
          {...whenNot(!!stroke, NO_STROKE)}
          onChange={(width) => patchStroke({ width })}
        />
      </BarGroup>
      <hr />
      <BarGroup label="Appearance">
        <NamedNumber
          name="Opacity"
          label="Opacity"
          value={opacity}
          min={0}
          max={100}
          width={40}
          suffix="%"
          {...whenNot(isSelected, NOTHING_SELECTED)}
          onChange={(percent) => editor.run('object.opacity', percent / 100)}
        />
        <BarSelect
          label="Blend mode"
          value={blend}
          options={DRAW_BLEND_MODES.map((value) => ({ value, label: blendWords(value) }))}
          width={100}
          {...whenNot(isSelected, NOTHING_SELECTED)}
          onChange={(value) => editor.run('object.blend', value)}
        />
      </BarGroup>
    </>
  )
}

const CAPS = [
  ['butt', 'Flat'],
  ['round', 'Round'],
  ['square', 'Square'],
] as const
const JOINS = [
  ['miter', 'Sharp'],
  ['round', 'Round'],
  ['bevel', 'Bevel'],
] as const
const DASHES = [
  ['solid', 'Solid'],
  ['dashed', 'Dashed'],
] as const

/** How the line is drawn, below its paint. */
function StrokeStyle({ stroke, onChange }: { stroke: DrawStroke | undefined; onChange: (patch: StrokePatch) => void }) {
  const rows = [
    {
      label: 'Dashes',
      value: stroke?.dash?.length ? 'dashed' : 'solid',
      options: DASHES,
      patch: (to: string) => ({ dashed: to === 'dashed' }),
    },
    { label: 'Ends (cap)', value: stroke?.cap ?? 'butt', options: CAPS, patch: (cap: string) => ({ cap }) as StrokePatch },
    { label: 'Corners (join)', value: stroke?.join ?? 'miter', options: JOINS, patch: (join: string) => ({ join }) as StrokePatch },
  ]
  return (
    <div className={styles.more}>
      {rows.map(({ label, options, patch, value }) => (
        <label key={label} data-tip={stroke ? undefined : NO_STROKE}>
          {label}
          <select value={value} disabled={!stroke} onChange={(event) => onChange(patch(event.target.value))}>
            {options.map(([own, word]) => (
              <option key={own} value={own}>
                {word}
              </option>
            ))}
          </select>
        </label>
      ))}
    </div>
  )
}
export default { id: 'looks', tab: 'home', order: 0, render: (editor) => <Looks editor={editor} /> } satisfies DrawRibbonGroup
