// Fill, outline, strength and blending: of what is selected, and of the next shape while nothing is.
import { DRAW_BLEND_MODES } from '../../../../shared/draw/doc/colours.ts'
import { INK, NO_PAINT, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawNode, DrawPaint, DrawStroke } from '../../../../shared/draw/doc/types.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import { paintToCss, resolvePaint } from '../../../../shared/draw/render/paint.ts'
import { BarColorSwatch, BarGroup, BarNumberInput, BarSelect } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import type { DrawStudioState } from '../core/state.ts'
import { useDraw } from '../shell/controls.tsx'
import { blendLabel } from './blendLabel.ts'
import { NamedNumber } from './NamedNumber.tsx'

const PALETTE = [
  ...['#1c1917', '#57534e', '#a8a29e', '#e7e5e4', '#ffffff', '#7f1d1d', '#dc2626', '#f97316'],
  ...['#f59e0b', '#fde047', '#65a30d', '#16a34a', '#0d9488', '#0ea5e9', '#2563eb', '#6d5dfc'],
  ...['#9333ea', '#db2777', '#fecaca', '#fed7aa', '#fef08a', '#bbf7d0', '#bae6fd', '#ddd6fe'],
]

/** The first selected object that has a look of its own. */
function leafOf(object: DrawNode | undefined): DrawNode | undefined {
  return object?.type === 'group' ? leafOf(object.children[0]) : object
}
const selected = ({ doc, selection }: DrawStudioState): DrawNode | undefined => {
  const [first] = selection
  return first === undefined ? undefined : findDrawObject(doc, first)?.node
}
const fillOf = (state: DrawStudioState): DrawPaint => {
  const object = leafOf(selected(state))
  return object?.type === 'path' || object?.type === 'text' ? object.fill : state.fill
}
const strokeOf = (state: DrawStudioState): DrawStroke | undefined => {
  const object = leafOf(selected(state))
  return object?.type === 'path' || object?.type === 'text' ? object.stroke : state.stroke
}

function Looks({ editor }: { editor: DrawEditor }) {
  const fill = useDraw(editor, fillOf)
  const stroke = useDraw(editor, strokeOf)
  const swatches = useDraw(editor, (state) => state.doc.swatches)
  const opacity = useDraw(editor, (state) => {
    const object = selected(state)
    return object && object.type !== 'opaque' ? Math.round((object.opacity ?? 1) * 100) : undefined
  })
  const blend = useDraw(editor, (state) => {
    const object = selected(state)
    return (object && object.type !== 'opaque' && object.blend) || 'normal'
  })
  const plain = (paint: DrawPaint | undefined) => paint && resolvePaint({ swatches }, paint)
  const colour = (paint: DrawPaint | undefined) => {
    const own = plain(paint)
    return own?.type === 'solid' ? own.color : undefined
  }
  const shown = (paint: DrawPaint | undefined) => {
    const own = plain(paint)
    return own && own.type !== 'none' ? paintToCss(own) : undefined
  }
  const nothing = opacity === undefined ? { disabled: true, disabledReason: 'Select something first.' } : {}
  return (
    <>
      <BarGroup label="Paints">
        <BarColorSwatch
          icon="format_color_fill"
          label="Fill"
          testid="draw-fill"
          value={colour(fill)}
          swatch={shown(fill)}
          palette={PALETTE}
          allowNone
          onChange={(next) => editor.run('object.fill', next ? solid(next) : NO_PAINT)}
        />
        <BarColorSwatch
          icon="border_color"
          label="Stroke"
          testid="draw-stroke"
          value={colour(stroke?.paint)}
          swatch={shown(stroke?.paint)}
          palette={PALETTE}
          allowNone
          onChange={(next) => editor.run('object.stroke', next ? { width: 2, ...stroke, paint: solid(next) } : undefined)}
        />
        <BarNumberInput
          label="Stroke width"
          value={stroke?.width}
          fallback={0}
          min={0}
          max={1000}
          width={40}
          suffix="px"
          onChange={(width) => editor.run('object.stroke', width ? { paint: solid(INK), ...stroke, width } : undefined)}
        />
      </BarGroup>
      <BarGroup label="Strength">
        <NamedNumber
          name="Opacity"
          label="Opacity"
          value={opacity}
          min={0}
          max={100}
          width={40}
          suffix="%"
          {...nothing}
          onChange={(percent) => editor.run('object.opacity', percent / 100)}
        />
        <BarSelect
          label="Blend mode"
          value={blend}
          options={DRAW_BLEND_MODES.map((value) => ({ value, label: blendLabel(value) }))}
          width={104}
          {...nothing}
          onChange={(value) => editor.run('object.blend', value)}
        />
      </BarGroup>
    </>
  )
}
export default { id: 'looks', tab: 'home', order: 0, render: (editor) => <Looks editor={editor} /> } satisfies DrawRibbonGroup
