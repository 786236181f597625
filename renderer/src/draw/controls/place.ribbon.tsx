// Where the selection lies and how large it is, to be typed.
import type { DrawBox } from '../../../../shared/draw/doc/types.ts'
import { editableSelection, selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { BarGroup } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { applyMatrixTransform } from '../transform/apply.ts'
import { boxMatrix } from '../transform/handles.ts'
import { NamedNumber } from './NamedNumber.tsx'

const FIELDS: readonly (readonly [keyof DrawBox, string])[] = [
  ['x', 'X'],
  ['y', 'Y'],
  ['w', 'Width'],
  ['h', 'Height'],
]
const tidy = (value: number): number => Math.round(value * 10) / 10

function Place({ editor }: { editor: DrawEditor }) {
  // As a text, so that a picture of a drag that ends where it began draws nothing anew.
  const shown = useDraw(editor, ({ doc, selection }) => {
    const box = selectionBounds(doc, editableSelection(doc, selection))
    return box ? FIELDS.map(([field]) => tidy(box[field])).join(' ') : ''
  })
  const values = shown ? shown.split(' ').map(Number) : []
  const change = (field: keyof DrawBox, value: number) => {
    const { doc, selection } = editor.get()
    const box = selectionBounds(doc, editableSelection(doc, selection))
    if (box)
      applyMatrixTransform(editor, boxMatrix(box, { ...box, [field]: value }), { label: field === 'x' || field === 'y' ? 'Move' : 'Scale' })
  }
  const nothing = shown ? {} : { disabled: true, disabledReason: 'Select something first.' }
  return (
    <BarGroup label="Place and size">
      {FIELDS.map(([field, label], at) => (
        <NamedNumber
          key={field}
          label={label}
          testid={`draw-place-${field}`}
          value={values[at]}
          {...(at > 1 && { min: 1 })}
          name={field.toUpperCase()}
          width={52}
          {...nothing}
          onChange={(value) => change(field, value)}
        />
      ))}
    </BarGroup>
  )
}
export default { id: 'place', tab: 'home', order: 10, render: (editor) => <Place editor={editor} /> } satisfies DrawRibbonGroup
