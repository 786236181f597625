// What lies on a tab or belongs to it without being a cell.
import type { Loss } from '../losses.ts'
import { all, type OfficeParts } from '../package.ts'
import type { TabPart } from './look.ts'

/** None of these stands in a spreadsheet here. */
export function countDrawn(parts: OfficeParts, { place }: TabPart): Partial<Record<Loss, number>> {
  const own = parts.relations(place).map(({ target }) => target)
  const count = (targets: readonly string[], ...names: readonly string[]) =>
    targets.reduce((sum, target) => sum + names.reduce((found, name) => found + all(parts.root(target), name).length, 0), 0)
  const drawings = own.filter((target) => /\/drawings\/drawing/i.test(target))
  return {
    chart: count(drawings, 'c:chart', 'cx:chart'),
    picture: count(drawings, 'xdr:pic', 'pic'),
    shape: count(drawings, 'xdr:sp', 'sp'),
    'pivot table': own.filter((target) => /pivotTable/i.test(target)).length,
    comment: count(
      own.filter((target) => /\/comments?\d*\.xml$/i.test(target)),
      'comment',
    ),
  }
}
