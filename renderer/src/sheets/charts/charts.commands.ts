// One command for each type of chart; it draws the block of cells that the selection stands for.
import { SERIES_CHARTS, type SeriesChartType } from '../../../../shared/charts/series.ts'
import { newId } from '../../../../shared/newId.ts'
import { type EditorCommand, readOnlyGate } from '../../editorKit/index.ts'
import { commitEdit } from '../editor/editing.ts'
import type { CommandContext } from '../editor/parts.ts'
import type { SheetSession } from '../editor/session.ts'
import { dataRegion } from '../tools/region.ts'
import { newChart } from './chartSpec.ts'

export function insertChart(session: SheetSession, type: SeriesChartType): void {
  commitEdit(session)
  const region = dataRegion(session.sheet, session.selection, session.cellText)
  const chart = newChart(`ch-${newId()}`, type, region, session.cellText)
  session.change((sheet) => ({ ...sheet, charts: [...(sheet.charts ?? []), { ...chart }] }))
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
