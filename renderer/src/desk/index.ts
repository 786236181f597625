// What other areas use of the desk.
export {
  CANVAS_NAV_RANGES,
  type CanvasNavPrefs,
  canvasNavPrefs,
  glideDecay,
  resetCanvasNavPrefs,
  updateCanvasNavPrefs,
  useCanvasNavPrefs,
} from './canvas/navPrefs.ts'
