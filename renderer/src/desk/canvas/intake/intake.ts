// What arrives on the desk by dropping, pasting or importing. The canvas hands its events and commands over to these functions.

import { FILE_DRAG_TYPE } from '../../../../../shared/interchange/fileDrag.ts'
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { WidgetSize } from '../../../../../shared/widgetSizes.ts'
import { chooseNewWidgetSpot } from '../../../lib/deskGeometry/newWidget.ts'
import { chooseFromBar } from '../../../lib/native/asked.ts'
import { inputOf } from '../../../lib/pastePayload/clipboardForms.ts'
import { readCopiedWidgets, WIDGETS_TYPE } from '../../../lib/pastePayload/copiedWidgets.ts'
import { FILES_OFFERED, filesOfEvent } from '../../../lib/services/pastedFiles.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { isEditableTarget } from '../../../lib/widgetFrame/bodyHelpers.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { isArranged } from '../../frame/places.ts'
import { isWalkedTo } from '../ownKeys.ts'
import { canvasElement, toDesk } from '../surface.ts'
import { canTake, holdsWordsOnly, takeDrop } from './drop.ts'
import { putFilesOnDesk } from './filesOnDesk.ts'
import { placeContent } from './pasteContent.ts'
import { pasteWidgets } from './pasteWidgets.ts'

export { importFileToDesk } from './importFile.ts'

/** Whether something is held over the desk that it can take. */
export const useDropPreview = createWindowStore<{ isOver: boolean; becomes: string }>(() => ({ isOver: false, becomes: '' }))

/** What entries of Files will be here, while they are still held. Their area is there already: the drag began in it. */
async function tellWhatComes(data: DataTransfer) {
  if (!data.types.includes(FILE_DRAG_TYPE)) return useDropPreview.setState({ becomes: '' })
  const { describeDeskDrop } = await import('../../../files/index.ts')
  useDropPreview.setState({ becomes: describeDeskDrop() })
}
const PREVIEW = 250
let previewTimer: ReturnType<typeof setTimeout> | undefined

const openDesk = () => useNodeStore.getState().activeTaskId

/** Whoever moves a word within a note, or into one that is open, means that place in it. */
const isForField = ({ target, dataTransfer }: DragEvent) => !!dataTransfer && holdsWordsOnly(dataTransfer) && isEditableTarget(target)

/** Says what the drag would do here; a drag that the desk cannot take is left alone. */
export function handleCanvasDragOver(event: DragEvent): void {
  if (event.defaultPrevented || !event.dataTransfer || !openDesk() || !canTake(event.dataTransfer) || isForField(event)) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
  if (!useDropPreview.getState().isOver) void tellWhatComes(event.dataTransfer).catch(() => {})
  useDropPreview.setState({ isOver: true })
  clearTimeout(previewTimer)
  previewTimer = setTimeout(() => useDropPreview.setState({ isOver: false }), PREVIEW)
}

/** Every drop means the middle of a widget's upper edge, and a free spot is its corner. */
function dropPointFor({ width, height }: WidgetSize): Spot {
  const { x, y } = chooseNewWidgetSpot(width, height)
  return { x: x + width / 2, y: y + 20 }
}

export function handleCanvasDrop(event: DragEvent): void {
  const taskId = openDesk()
  if (event.defaultPrevented || !event.dataTransfer || !taskId || isForField(event)) return
  // Among tiles the pointer is at no point of the desk itself: there the widget goes where there is room.
  const at = isArranged() ? dropPointFor({ width: 360, height: 280 }) : toDesk(event)
  const run = takeDrop(event.dataTransfer, taskId, at)
  useDropPreview.setState({ isOver: false })
  if (!run) return
  event.preventDefault()
  run().catch(tellNotSaved)
}

/** What is put down on the desk is taken back there: in the text that still had the keyboard, Undo would take back words. */
export function letGoOfText(event: DragEvent): void {
  const held = document.activeElement
  const isInText = held instanceof HTMLElement && canvasElement()?.contains(held) && isEditableTarget(held)
  if (!isInText || held.contains(event.target as Node)) return
  // Once it is known whether somebody took it, and the keyboard with it.
  setTimeout(() => event.defaultPrevented && document.activeElement === held && held.blur())
}

/** Where the next paste goes: the menu that asked for it knows a point, the paste itself does not. */
let wanted: { at: Spot; until: number } | null = null

/** Pastes the system clipboard: at a point of the desk, else where there is room. */
export async function pasteOntoDesk(at?: Spot): Promise<void> {
  wanted = at ? { at, until: Date.now() + 3000 } : null
  // Only a paste of the browser's own brings files and private forms along.
  await chooseFromBar('paste')
}

function takeWanted(): Spot | undefined {
  const spot = wanted && wanted.until > Date.now() ? wanted.at : undefined
  wanted = null
  return spot
}

/** A paste is the desk's unless something else has the keyboard, or lies over the desk. */
function isForDesk(focused: EventTarget | null = document.activeElement): boolean {
  const canvas = canvasElement()
  if (!canvas?.isConnected || !canvas.checkVisibility()) return false
  if (focused instanceof Element && focused !== document.body && focused !== document.documentElement) {
    // A press leaves the focus on the button that led here.
    const isPressed = focused.matches('button, a') && !isWalkedTo(focused)
    if (isEditableTarget(focused) || !(isPressed || canvas.contains(focused))) return false
  }
  const { left, top, width, height } = canvas.getBoundingClientRect()
  const middle = document.elementFromPoint(left + width / 2, top + height / 2)
  return !!middle && (canvas.contains(middle) || !!middle.closest('[data-widget-id], [data-web-for]'))
}

function onPaste(event: ClipboardEvent) {
  const taskId = openDesk()
  if (event.defaultPrevented || !taskId || !event.clipboardData || !isForDesk()) return
  event.preventDefault()
  const at = takeWanted()
  const widgets = readCopiedWidgets(event.clipboardData.getData(WIDGETS_TYPE))
  if (widgets) void pasteWidgets(widgets, taskId, at).catch(tellNotSaved)
  else void placeContent(inputOf(event.clipboardData), taskId, 'paste', at).catch(tellNotSaved)
}

/**
 * The browser pastes where the caret was last, though the user has since gone elsewhere and the widget there is at rest.
 * Of copied widgets, the one that is only chosen takes no words: most often it is the very one that was copied.
 */
function onStrayPaste(event: ClipboardEvent) {
  const frame = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-widget-id]') : null
  if (!frame || frame.contains(document.activeElement)) return
  const isChosen = frame.dataset.widgetId === useWidgetStore.getState().activeWidgetId
  if (isChosen && !readCopiedWidgets(event.clipboardData?.getData(WIDGETS_TYPE) ?? '')) return
  onPaste(event)
  if (event.defaultPrevented) event.stopPropagation()
}

/** Nor does it copy or cut there, unless words are marked. */
function onStrayCut(event: ClipboardEvent) {
  const frame = event.target instanceof Element ? event.target.closest('[data-widget-id]') : null
  if (!frame || frame.contains(document.activeElement)) return
  const isMarked = getSelection()?.isCollapsed === false && (event.type === 'copy' || isEditableTarget(event.target))
  if (!isMarked) event.stopPropagation()
}

function onFiles(event: Event) {
  const taskId = openDesk()
  const files = filesOfEvent(event)
  if (event.defaultPrevented || !taskId || !files || !isForDesk(event.target)) return
  event.preventDefault()
  const arriving = files.map(({ name, mimeType, bytes }) => ({ name, mimeType, size: bytes.length, read: async () => bytes }))
  void putFilesOnDesk(arriving, taskId, takeWanted()).catch(tellNotSaved)
}

/** Returns what ends it. */
export function listenToPastes(): () => void {
  document.addEventListener('paste', onStrayPaste, true)
  document.addEventListener('paste', onPaste)
  document.addEventListener('cut', onStrayCut, true)
  document.addEventListener('copy', onStrayCut, true)
  document.addEventListener(FILES_OFFERED, onFiles)
  return () => {
    document.removeEventListener('paste', onStrayPaste, true)
    document.removeEventListener('paste', onPaste)
    document.removeEventListener('cut', onStrayCut, true)
    document.removeEventListener('copy', onStrayCut, true)
    document.removeEventListener(FILES_OFFERED, onFiles)
  }
}
