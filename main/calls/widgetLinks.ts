import type { widgetLinks } from '../../bridge/families/widgetLinks.ts'
import { createLink, deleteLink, listLinksByTask, updateLink } from '../db/widgetLinks.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof widgetLinks> = {
  listByTask: listLinksByTask,
  create: (source, target, deskId, type, id) => createLink(source, target, deskId, type ?? undefined, id ?? undefined),
  update: updateLink,
  delete: deleteLink,
}
