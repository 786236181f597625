// What other areas take from the widgets: the editors of typed values.
export { FieldEditor } from './fields/FieldEditor.tsx'
export { FieldOwnerContext } from './fields/fieldProps.ts'
