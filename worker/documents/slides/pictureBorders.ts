// Borders of pictures. The writer has none: the name of the picture carries it until the slide is written.

export interface PictureBorder {
  color: string
  /** In points. */
  width: number
  dash: string
  opacity: number
  /** Of its corners, as a share of the shorter side. */
  round: number
}

export const borderName = ({ color, width, dash, opacity, round }: PictureBorder): string =>
  `border ${[color, Math.round(width * 12_700), dash, Math.round(opacity * 100_000), Math.round(Math.min(0.5, round) * 100_000)].join(' ')}`

export const withPictureBorders = (xml: string): string =>
  xml.replace(
    /name="border (\w{6}) (\d+) (\w+) (\d+) (\d+)"([\s\S]*?)<a:prstGeom prst="rect"><a:avLst\/><\/a:prstGeom>/g,
    (_, color: string, width: string, dash: string, alpha: string, round: string, between: string) => {
      const corners = `<a:prstGeom prst="roundRect"><a:avLst><a:gd name="adj" fmla="val ${round}"/></a:avLst></a:prstGeom>`
      const outline = Number(round) ? corners : '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'
      const ink = `<a:solidFill><a:srgbClr val="${color}"><a:alpha val="${alpha}"/></a:srgbClr></a:solidFill>`
      return `name="Picture"${between}${outline}<a:ln w="${width}">${ink}<a:prstDash val="${dash}"/></a:ln>`
    },
  )
