// What other areas take from the widgets: the editors of typed values, how a widget looks on paper, and what a voice note is made of.
export { FieldEditor } from './fields/FieldEditor.tsx'
export { FieldOwnerContext } from './fields/fieldProps.ts'
export { groundOnPaper, widgetOnPaper } from './onPaper.ts'
export { startCaptions } from './voice/captions.ts'
export { EMPTY_NOTE } from './voice/note.ts'
