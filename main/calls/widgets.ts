import type { widgets } from '../../bridge/families/widgets.ts'
import { isObject } from '../../shared/records/common.ts'
import type { MadeWithCopies } from '../../shared/records/widget.ts'
import { byOrigin } from '../db/origin.ts'
import { bringBackCopies, copyWidgets, separateWidget, takeBackCopies } from '../db/widgetCopies.ts'
import {
  bringToFront,
  createOptionalWidget,
  createWidget,
  deleteWidget,
  getWidget,
  listWidgetsByKind,
  listWidgetsByTask,
  listWidgetsInView,
  restoreWidget,
  updateWidget,
  widgetCountsByTask,
} from '../db/widgets.ts'
import { followCarried } from '../sync/carriedOff.ts'
import type { Handlers } from './handlers.ts'
import { isNewText, reportWidget, writeAndReport } from './objectEvents.ts'
import { asText, asTexts } from './readArguments.ts'

const readMade = ({ widgets, files, tables, documents }: MadeWithCopies): MadeWithCopies => ({
  widgets: asTexts(widgets),
  files: asTexts(files),
  tables: asTexts(tables),
  documents: asTexts(documents),
})

export const handlers: Handlers<typeof widgets> = {
  get: getWidget,
  listByTask: listWidgetsByTask,
  listInView: listWidgetsInView,
  listByKind: (kind) => listWidgetsByKind(asText(kind)),
  countsByTask: (deskIds) => widgetCountsByTask(asTexts(deskIds)),
  create(draft, origin) {
    const isNew = !draft.id || !getWidget(draft.id)
    return writeAndReport(
      origin,
      () => createWidget(draft),
      (widget) => isNew && reportWidget('WidgetCreated', widget),
    )
  },
  createOptional: createOptionalWidget,
  update(id, patch, origin, began) {
    const before = 'title' in patch || 'content' in patch ? getWidget(id) : null
    return writeAndReport(
      origin,
      () => updateWidget(followCarried(id, began), patch, began),
      (after) => {
        if (!before || !after) return
        if (before.title !== after.title || (before.content !== after.content && isNewText(after))) reportWidget('WidgetUpdated', after)
      },
    )
  },
  delete(id, origin) {
    const widget = getWidget(id)
    return writeAndReport(
      origin,
      () => deleteWidget(id),
      (deleted) => deleted && widget && reportWidget('WidgetDeleted', widget),
    )
  },
  restore: (id, origin) => byOrigin(origin, () => restoreWidget(id)),
  copy(deskId, copies, templateId) {
    const given = Array.isArray(copies) ? copies.filter(isObject) : []
    return writeAndReport(
      undefined,
      () => copyWidgets(deskId, given, templateId),
      ({ widgets }) => {
        for (const widget of widgets) reportWidget('WidgetCreated', widget)
      },
    )
  },
  separate: separateWidget,
  takeBack: (made) => takeBackCopies(readMade(made)),
  bringBack: (taken) => bringBackCopies(readMade(taken)),
  bringToFront,
}
