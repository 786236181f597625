/** Words that stand in one line of a PDF's page, as one piece. */
export interface PdfRun {
  text: string
  /** Where its base line begins, in points from the upper left corner of the page. */
  x: number
  y: number
  width: number
  size: number
  /** The kind of letters: `serif`, `sans-serif` or `monospace`. */
  font: string
  /** In degrees, clockwise. */
  angle: number
  /** The line ends with it. */
  ends: boolean
}
