import type { customWidget } from '../../bridge/families/customWidget.ts'
import { readWidgetPage } from '../schemes/schemes.ts'
import { generateCustomWidget, nameCustomWidget } from '../web/customWidget/generate.ts'
import {
  deleteCustomWidget,
  getCustomWidget,
  listCustomWidgets,
  markCustomWidgetUsed,
  mostCustomWidgetsOnADesk,
  saveCustomWidget,
} from '../web/customWidget/library.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof customWidget> = {
  generate: generateCustomWidget,
  suggestName: nameCustomWidget,
  list: listCustomWidgets,
  get: getCustomWidget,
  save: saveCustomWidget,
  delete: deleteCustomWidget,
  markUsed: markCustomWidgetUsed,
  page: readWidgetPage,
  mostOnADesk: mostCustomWidgetsOnADesk,
}
