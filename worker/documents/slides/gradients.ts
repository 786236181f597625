// Gradients of shapes. The writer fills with one colour only: the name of the shape carries the other until the slide is written.

/** Degrees as here: from the bottom to the top at 0. */
const USUAL_ANGLE = 135

export const gradientName = (second: string, angle = USUAL_ANGLE): string => `gradient ${second} ${Math.round(angle)}`

export const withGradients = (xml: string): string =>
  xml.replace(
    /name="gradient (\w{6}) (-?\d+)"([\s\S]*?)<a:solidFill><a:srgbClr val="(\w{6})"(?:\/>|>([\s\S]*?)<\/a:srgbClr>)<\/a:solidFill>/g,
    (_, second: string, angle: string, between: string, first: string, alpha = '') => {
      const stop = (at: number, color: string) => `<a:gs pos="${at}"><a:srgbClr val="${color}">${alpha}</a:srgbClr></a:gs>`
      const turn = (((Number(angle) - 90) % 360) + 360) % 360
      const stops = `<a:gsLst>${stop(0, first)}${stop(100_000, second)}</a:gsLst><a:lin ang="${turn * 60_000}" scaled="0"/>`
      return `name="Shape"${between}<a:gradFill rotWithShape="1">${stops}</a:gradFill>`
    },
  )
