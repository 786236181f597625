// What other areas take from the widgets: the editors of typed values, the rows of a table, a sketch as a picture, and what a voice note
// is made of.
export { FieldEditor } from './fields/FieldEditor.tsx'
export { FieldOwnerContext } from './fields/fieldProps.ts'
export { sketchToSvg } from './sketch/strokes.ts'
export { rowsShown } from './table/rowsShown.ts'
export { startCaptions } from './voice/captions.ts'
export { EMPTY_NOTE } from './voice/note.ts'
