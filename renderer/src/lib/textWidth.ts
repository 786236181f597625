// How wide a text is in a font, told by a canvas that nobody sees, without laying out the page.

const PLAIN_FONT = '13px sans-serif'
/** Where nothing can be drawn, such as in tests. */
const GUESSED_LETTER = 7

let pen: CanvasRenderingContext2D | null | undefined
let current = ''

/** `font` as in a style sheet: "500 13px Inter". One that cannot be read counts as a plain one. */
export function textWidth(text: string, font: string): number {
  pen ??= document.createElement('canvas').getContext('2d')
  if (!pen) return text.length * GUESSED_LETTER
  if (font !== current) {
    // A font that is none would leave the one before.
    pen.font = PLAIN_FONT
    pen.font = font
    current = font
  }
  return pen.measureText(text).width
}
