/** Copied objects of a drawing. Alone in its file, so that reading a clipboard does not load the drawing model. */
export const DRAWING_TYPE = 'application/vnd.ombrix.draw+json'
