// One command for each type of chart; it draws the block of cells that the selection stands for.
import { SERIES_CHARTS, type SeriesChartType } from '../../../../shared/charts/series.ts'
import { newId } from '../../../../shared/newId.ts'
import { type EditorCommand, readOnlyGate } from '../../editorKit/index.ts'
import { commitEdit } from '../editor/editing.ts'
import type { CommandContext } from '../editor/parts.ts'
import type { SheetSession } from '../editor/session.ts'
import { dataRegion } from '../tools/region.ts'
import { withoutTotals } from '../tools/sort.ts'
import { figuresAround, newChart } from './chartSpec.ts'

export function insertChart(session: SheetSession, type: SeriesChartType): void {
  commitEdit(session)
  const { sheet, selection, cellText } = session
  const block = dataRegion(sheet, selection, cellText)
  const isOneCell = selection.r0 === selection.r1 && selection.c0 === selection.c1
  const region = isOneCell ? figuresAround(withoutTotals(sheet, block, cellText), selection.c0, cellText) : block
  if (!region) {
    session.tell('There are no figures here to draw. Choose a cell of your figures first.')
    return
  }
  const chart = newChart(`ch-${newId()}`, type, region, cellText)
  session.change((now) => ({ ...now, charts: [...(now.charts ?? []), { ...chart }] }))
}

export const commands = ({ session }: CommandContext): readonly EditorCommand[] =>
  SERIES_CHARTS.map((type) => ({
    id: `sheet-chart-${type}`,
    label: `Insert ${type} chart`,
    shortLabel: `${type.charAt(0).toUpperCase()}${type.slice(1)} chart`,
    group: 'Insert',
    icon: 'bar_chart',
    keywords: 'chart graph plot',
    ...readOnlyGate(session.readOnly),
    run: () => insertChart(session, type),
  }))
