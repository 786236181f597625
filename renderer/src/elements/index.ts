// Elements on a page, as slides and page layout show and edit them.

export {
  align,
  centre,
  changeTexts,
  distribute,
  group,
  hasMark,
  nudge,
  patchElement,
  reorder,
  selectAll,
  styleLines,
  styleText,
  textStyleOf,
  toggleMark,
  ungroup,
} from './actions.ts'
export type { Point } from './canvas/canvasProps.ts'
export { follow } from './canvas/gestures.ts'
export { SlideCanvas } from './canvas/SlideCanvas.tsx'
export { ARROWS, CLIPBOARD_KEYS, canvasChanges, isForWords, isTyping, nextOf, staysHere, useStageClipboard } from './canvas/stage.ts'
export { chosenAmong } from './chosen.ts'
export { addPictures, copiedElements, copySelection, hasCopy, pasteCopy, pasteFrom, removeSelection } from './clipboard.ts'
export { acceptDrag, takeDrop } from './drops.ts'
export type { ElementChanges, ElementHost } from './host.ts'
export { elementsTarget } from './insertElements.ts'
export {
  addCopies,
  addElement,
  DEFAULT_SIZES,
  insertChart,
  insertDrawn,
  insertImage,
  insertTable,
  placeElement,
  placePicture,
  placeWidget,
  SAMPLE_CHART_TITLE,
} from './place.ts'
export { ArrangeTab, FrameGroup } from './strips/arrangeTab.tsx'
export { CellsPanel } from './strips/CellsPanel.tsx'
export { ChartLinkDialog } from './strips/ChartLinkDialog.tsx'
export { CropDialog } from './strips/CropDialog.tsx'
export { ChartTab, ImageTab, LineTab, ShapeTab, TableTab } from './strips/elementTabs.tsx'
export { paletteOf } from './strips/palette.ts'
export { TextControls } from './strips/textTab.tsx'
export {
  type ElementTools,
  ElementToolsProvider,
  NO_SELECTION,
  Sign,
  ToolButton,
  useElements,
  useElementTools,
  useSingle,
} from './strips/tools.tsx'
export { ElementView, HostNoun } from './view/ElementView.tsx'
export type { Hit, Marks } from './view/MarkedText.tsx'
export { SlideView, slideBackground } from './view/SlideView.tsx'
