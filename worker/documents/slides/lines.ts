// How high lines are: here in font sizes, in PowerPoint as a share of what the font itself asks for.

/** Of words without a line height, as slides draw them. */
export const USUAL_LINE = 1.35
/** What most fonts ask for. */
export const SINGLE_LINE = 1.2
