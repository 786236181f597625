// Elements on a page, as slides and page layout show and edit them.

export { type Point, SlideCanvas } from './canvas/SlideCanvas.tsx'
export { ElementView } from './view/ElementView.tsx'
export { SlideView, slideBackground } from './view/SlideView.tsx'
export type { Hit, Marks } from './view/TextView.tsx'
