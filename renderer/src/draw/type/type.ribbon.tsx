// How the selected text is set: its letters, then its lines.

import type { DrawText } from '../../../../shared/draw/doc/types.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import { BarFontSizeInput, BarGroup, BarNumberInput, BarSelect, BarToggle, FontPicker, fontName } from '../../editorKit/index.ts'
import { DrawPaintControl } from '../controls/PaintControl.tsx'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import type { DrawStudioState } from '../core/state.ts'
import { DRAW_FONT, fontOf } from '../core/texts.ts'
import { useDraw } from '../shell/controls.tsx'

const WEIGHTS = [
  [300, 'Light'],
  [400, 'Regular'],
  [500, 'Medium'],
  [600, 'Semibold'],
  [700, 'Bold'],
  [800, 'Extra bold'],
] as const
const BOLD_FROM = 600
const ALIGNMENTS = [
  ['left', 'Align left', 'format_align_left'],
  ['center', 'Align center', 'format_align_center'],
  ['right', 'Align right', 'format_align_right'],
] as const

/** The one that is typed into, else the first that is selected. */
function currentText({ doc, editingText, selection }: DrawStudioState): DrawText | undefined {
  for (const id of editingText === null ? selection : [editingText]) {
    const node = findDrawObject(doc, id)?.node
    if (node?.type === 'text') return node
  }
  return undefined
}
/** One size of all that is selected. */
function sizeOf({ doc, editingText, selection }: DrawStudioState): number | undefined {
  const sizes = (editingText === null ? selection : [editingText]).flatMap((id) => {
    const node = findDrawObject(doc, id)?.node
    return node?.type === 'text' ? [Math.round(node.fontSize)] : []
  })
  return new Set(sizes).size > 1 ? undefined : sizes[0]
}
/** Fonts that are not there fall back the same way everywhere. */
const familyOf = (name: string): string => DRAW_FONT.replace(/^[^,]+/, fontName(name))

function TypeControls({ editor }: { editor: DrawEditor }) {
  const text = useDraw(editor, currentText)
  const size = useDraw(editor, sizeOf)
  if (!text) return null
  const patch = (change: Partial<Record<keyof DrawText, unknown>>) => editor.run('object.textPatch', change)
  const pickFont = async (name: string) => {
    const fontFamily = familyOf(name)
    // Lines are broken by the font's own widths: it has to be there first.
    await document.fonts.load(fontOf({ ...text, fontFamily })).catch(() => undefined)
    patch({ fontFamily })
  }
  const { align = 'left', fontFamily = DRAW_FONT, fontWeight = 400, italic = false, letterSpacing = 0, lineHeight = 1.2 } = text
  return (
    <>
      <BarGroup label="Character">
        <FontPicker value={fontName(fontFamily)} allowDefault={false} onChange={pickFont} />
        <BarFontSizeInput value={size} min={1} suffix="px" onChange={(next) => patch({ fontSize: Math.max(1, next) })} />
        <BarToggle
          icon="format_bold"
          label="Bold"
          pressed={fontWeight >= BOLD_FROM}
          onChange={(isBold) => patch({ fontWeight: isBold ? 700 : 400 })}
        />
        <BarSelect
          label="Weight"
          value={String(fontWeight)}
          options={WEIGHTS.map(([weight, label]) => ({ value: String(weight), label }))}
          width={96}
          onChange={(weight) => patch({ fontWeight: Number(weight) })}
        />
        <BarToggle icon="format_italic" label="Italic" pressed={italic} onChange={(isItalic) => patch({ italic: isItalic || undefined })} />
        <DrawPaintControl
          editor={editor}
          icon="format_color_text"
          label="Text colour"
          semantic="text-color"
          testid="draw-text-colour"
          paint={text.fill}
          onChange={(paint) => editor.run('object.textFill', paint)}
        />
      </BarGroup>
      <BarGroup label="Paragraph">
        {ALIGNMENTS.map(([value, label, icon]) => (
          <BarToggle
            key={value}
            icon={icon}
            label={label}
            pressed={align === value}
            onChange={() => patch({ align: value === 'left' ? undefined : value })}
          />
        ))}
        <BarNumberInput
          label="Leading (line height)"
          value={lineHeight}
          min={0.5}
          step={0.05}
          width={44}
          onChange={(value) => patch({ lineHeight: Math.max(0.5, value) })}
        />
        <BarNumberInput
          label="Tracking (letter spacing)"
          value={letterSpacing}
          step={0.5}
          suffix="px"
          width={44}
          onChange={(value) => patch({ letterSpacing: value })}
        />
      </BarGroup>
    </>
  )
}
export default { id: 'type', tab: 'home', order: 5, render: (editor) => <TypeControls editor={editor} /> } satisfies DrawRibbonGroup
