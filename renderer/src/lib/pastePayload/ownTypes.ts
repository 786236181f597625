// The types under which our own editors add what they copy to the clipboard.
import { CELLS_TYPE } from '../../../../shared/interchange/cells/block.ts'
import { DRAWING_TYPE } from '../../../../shared/interchange/drawingType.ts'
import { WIDGETS_TYPE } from './copiedWidgets.ts'

export const ELEMENTS_TYPE = 'application/x-ombrix-elements'
export const DESIGN_TYPE = 'application/x-ombrix-design'
export const DIAGRAM_TYPE = 'application/x-ombrix-diagram'

/** What our own editors add to a copy, as it came. An editor joins with a type of its own here and its reader in `ownForms.ts`. */
export const OWN_TYPES = {
  drawing: DRAWING_TYPE,
  design: DESIGN_TYPE,
  elements: ELEMENTS_TYPE,
  diagram: DIAGRAM_TYPE,
  cells: CELLS_TYPE,
  widgets: WIDGETS_TYPE,
} as const
export type OwnTexts = { readonly [Form in keyof typeof OWN_TYPES]?: string }
