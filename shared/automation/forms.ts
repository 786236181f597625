// A form: a title and a few words in front of a table. The table's columns are its fields, the table's rows its answers.
export interface Form {
  id: string
  title: string
  description: string
  tableId: string
  /** How many answers there are. */
  responses: number
  createdAt: number
  updatedAt: number
}
export interface FormDraft {
  title?: string
  description?: string
  tableId: string
}
/** What the table with the answers is called at first. */
export const answersTitle = (title: string | undefined): string => `${title || 'Form'} responses`
export type FormPatch = Partial<Pick<Form, 'title' | 'description'>>
