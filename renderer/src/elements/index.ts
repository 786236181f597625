// Elements on a page, as slides and page layout show and edit them.

export {
  align,
  canStyleText,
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
  textSizeOf,
  textStyleOf,
  toggleMark,
  ungroup,
} from './actions.ts'
export type { Point } from './canvas/canvasProps.ts'
export { openElementMenu, pagePoint } from './canvas/elementMenu.ts'
export { follow } from './canvas/gestures.ts'
export { useGrowingText } from './canvas/growingText.ts'
export { SlideCanvas } from './canvas/SlideCanvas.tsx'
export { canvasChanges, isTyping, staysHere, useStageClipboard } from './canvas/stage.ts'
export { toolOfKey, useStageKeys } from './canvas/stageKeys.ts'
export { chosenAmong } from './chosen.ts'
export { addPictures, copiedElements, copyByMenu, copySelection, pasteByMenu, pasteCopy, pasteFrom, removeSelection } from './clipboard.ts'
export { acceptDrag, takeDrop } from './drops.ts'
export { ElementDialogs, useFocusAfterDialog } from './ElementDialogs.tsx'
export { ElementFind } from './ElementFind.tsx'
export { afterWriting, type Condition, elementCommands } from './elementCommands.ts'
export { embedsAsPictures, GREY_BOX } from './embedPictures.ts'
export type { ElementChanges, ElementHost } from './host.ts'
export { elementsTarget, keptElementsTarget } from './insertElements.ts'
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
export { pictureContent, withPicture } from './replacePicture.ts'
export { ElementSession, type ElementState, emptyElementState, onlyOne } from './session.ts'
export { ArrangeTab, FrameGroup } from './strips/arrangeTab.tsx'
export { CellsPanel } from './strips/CellsPanel.tsx'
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
export { typeTabs } from './strips/typeTabs.tsx'
export { useElementTab } from './strips/useElementTab.ts'
export { useElementEditor } from './useElementEditor.ts'
export { ElementView, HostNoun } from './view/ElementView.tsx'
export type { Hit, Marks } from './view/MarkedText.tsx'
export { SlideView, slideBackground } from './view/SlideView.tsx'
