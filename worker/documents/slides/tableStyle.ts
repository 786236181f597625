// How a table of PowerPoint looks by its style: the file has the definitions of those it uses.
import { at, childOf, childrenOf, isOn, type OfficeParts, textOf, type Xml } from '../package.ts'
import { colorIn, type ThemeColors } from './colors.ts'

export interface TableStyle {
  /** Behind a cell that has no colour of its own. */
  fillAt: (r: number, c: number) => string | undefined
  /** Between the cells. */
  edge: string | undefined
}

export function tableStyleOf(
  table: Xml | undefined,
  size: { rows: number; cols: number },
  parts: OfficeParts,
  theme: ThemeColors,
): TableStyle {
  const properties = childOf(table, 'a:tblPr')
  const id = textOf(childOf(properties, 'a:tableStyleId')).trim()
  const style = childrenOf(parts.root('ppt/tableStyles.xml')).find(({ attribs }) => id && attribs.styleId === id)
  const fillOf = (part: string) => colorIn(at(style, part, 'a:tcStyle', 'a:fill', 'a:solidFill'), theme)
  const has = (flag: string) => isOn(properties, flag)
  const fills = {
    whole: fillOf('a:wholeTbl'),
    firstRow: has('firstRow') ? fillOf('a:firstRow') : undefined,
    lastRow: has('lastRow') ? fillOf('a:lastRow') : undefined,
    firstCol: has('firstCol') ? fillOf('a:firstCol') : undefined,
    lastCol: has('lastCol') ? fillOf('a:lastCol') : undefined,
    bands: has('bandRow') ? [fillOf('a:band1H'), fillOf('a:band2H')] : [],
  }
  const heads = has('firstRow') ? 1 : 0
  return {
    fillAt: (r, c) =>
      (r === 0 ? fills.firstRow : undefined) ??
      (r === size.rows - 1 ? fills.lastRow : undefined) ??
      (c === 0 ? fills.firstCol : undefined) ??
      (c === size.cols - 1 ? fills.lastCol : undefined) ??
      fills.bands[(r - heads) % 2] ??
      fills.whole,
    edge: colorIn(at(style, 'a:wholeTbl', 'a:tcStyle', 'a:tcBdr', 'a:insideH', 'a:ln', 'a:solidFill'), theme),
  }
}
