import type { forms } from '../../bridge/families/forms.ts'
import { createForm, deleteForm, getForm, listForms, updateForm } from '../automation/forms/store.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof forms> = {
  list: listForms,
  get: getForm,
  create: createForm,
  update: updateForm,
  delete: deleteForm,
}
