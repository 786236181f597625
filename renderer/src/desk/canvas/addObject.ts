// Adding a widget where the user points, or where there is room.
import type { Spot } from '../../../../shared/placement/types.ts'
import { DOC_TYPES } from '../../../../shared/records/document.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { chooseNewWidgetSpot } from '../../lib/deskGeometry/newWidget.ts'
import { nextSectionColour } from '../../lib/deskGeometry/sections.ts'
import { focusPrimaryInput } from '../../lib/primaryInput.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetKindEntry } from '../../lib/widgetKinds.ts'
import { setRenaming } from '../frame/frameState.ts'
import { isArrangingBlocked } from '../menus/arrangeGate.ts'
import { type DeskViewMode, useDeskViewModeStore } from '../stores/viewMode.ts'
import { isOnCanvas, isWrittenIn } from './earlyKeys.ts'
import { typeIntoNew } from './earlyTyping.ts'
import { chooseOfficeDocument, isOfficeKind } from './officeChoice.ts'

const STICKY = '#fef08a'
/** Views that only name their widgets: what is to be written in has to be opened for it. */
const NAMES_ONLY: ReadonlySet<DeskViewMode> = new Set(['columns', 'list', 'table', 'gallery', 'compact'])

const openView = () => useDeskViewModeStore.getState().get(useNodeStore.getState().activeTaskId ?? '')
/** Elsewhere the canvas, which asks, is out of sight: there it is a new one. */
const ASKS: ReadonlySet<DeskViewMode> = new Set(['canvas', 'workcentre'])

/** Around a point of the desk: the middle of its upper edge. Documents ask first which one it is to be. */
export async function addObjectAt(entry: WidgetKindEntry, x: number, y: number): Promise<Widget | null> {
  if (isOfficeKind(entry.kind) && ASKS.has(openView())) {
    chooseOfficeDocument({ entry, x, y })
    return null
  }
  return addWidget(entry, { x: Math.round(x - entry.defaultWidth / 2), y: Math.round(y - 20) })
}

/** Where there is room: for keys, pickers and buttons that have no point of their own. */
export async function addObject(entry: WidgetKindEntry): Promise<Widget | null> {
  const { x, y } = chooseNewWidgetSpot(entry.defaultWidth, entry.defaultHeight, entry.kind)
  return addObjectAt(entry, x + entry.defaultWidth / 2, y + 20)
}

export async function addWidget(entry: WidgetKindEntry, spot: Spot, content = entry.defaultContent): Promise<Widget | null> {
  // The palette and the sidebar ask from outside the desk, where nothing else says no.
  if (isArrangingBlocked('move')) return null
  return typeIntoNew(entry.kind, () => createAt(entry, spot, content), true)
}

/** Another one in full view would cover it. */
export function uncoverNew({ id, kind, taskId }: Widget): void {
  const isOpened = isWrittenIn(kind) && NAMES_ONLY.has(useDeskViewModeStore.getState().get(taskId))
  useWidgetStore.getState().setFocused(isOpened ? id : null)
}

async function createAt(entry: WidgetKindEntry, spot: Spot, content: string): Promise<Widget | null> {
  const taskId = useNodeStore.getState().activeTaskId
  if (!taskId) return null
  const { create, setActive, clearSelection, widgets } = useWidgetStore.getState()
  const sections = widgets.filter((widget) => widget.kind === 'section')
  const color = entry.kind === 'sticky' ? STICKY : entry.kind === 'section' ? nextSectionColour(sections.map((one) => one.color)) : null
  const size = { width: entry.defaultWidth, height: entry.defaultHeight }
  // On a shared desk each of its people would otherwise see a widget without a document, and make one.
  const docType = content ? undefined : DOC_TYPES.find((type) => type === entry.kind)
  const shown = docType ? (await useDocumentsStore.getState().createBlank(docType)).id : content
  const widget = await create({ taskId, kind: entry.kind, content: shown, ...spot, ...size, color })
  clearSelection()
  setActive(widget.id)
  uncoverNew(widget)
  // Whoever makes a section types its name next: as keys of the desk the letters would add widgets.
  if (entry.kind === 'section' && isOnCanvas()) setRenaming(widget.id)
  focusPrimaryInput(widget.id)
  return widget
}
