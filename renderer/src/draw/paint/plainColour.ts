// Colours as the pixels have them: any that a style may hold, as "#rrggbb".
let context: CanvasRenderingContext2D | null | undefined

export function hexColour(colour: string): string | undefined {
  if (/^#[\da-f]{6}$/i.test(colour)) return colour
  context ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })
  if (!context) return undefined
  context.clearRect(0, 0, 1, 1)
  context.fillStyle = '#000000'
  context.fillStyle = colour
  context.fillRect(0, 0, 1, 1)
  const [r = 0, g = 0, b = 0, a = 0] = context.getImageData(0, 0, 1, 1).data
  return a ? `#${[r, g, b].map((value) => value.toString(16).padStart(2, '0')).join('')}` : undefined
}
