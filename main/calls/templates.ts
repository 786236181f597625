import type { templates } from '../../bridge/families/templates.ts'
import { createTemplateFromTask, deleteTemplate, listTemplates } from '../db/templates.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof templates> = {
  list: () => listTemplates(),
  createFromTask: (deskId, name, description, widgetIds) =>
    createTemplateFromTask(deskId, name, description ?? '', Array.isArray(widgetIds) ? widgetIds : undefined),
  delete: deleteTemplate,
}
