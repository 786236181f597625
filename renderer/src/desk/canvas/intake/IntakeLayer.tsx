// What the desk shows while something arrives: the preview of a drop, the choice of a document, a file that could not be imported.
// It covers the canvas and lets the pointer through.

export const IntakeLayer = () => null
