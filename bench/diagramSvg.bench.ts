import { normalizeBody } from '../shared/diagrams/body.ts'
import { seededPage } from '../shared/diagrams/routing/seededPage.ts'
import { drawDiagram, paintDiagram } from '../shared/diagrams/svg/diagram.ts'
import { median, type Row } from './row.ts'

export const title = 'Diagrams as pictures'

export async function run(): Promise<Row[]> {
  const raw = JSON.parse(JSON.stringify(seededPage(1_000, 1_500)))
  const body = normalizeBody(raw)
  const shapes = drawDiagram({ ...body, edges: [] })
  const drawn = drawDiagram(body)
  return [
    { name: 'A page of 1,000 shapes read', value: await median(15, () => normalizeBody(raw)), unit: 'ms', target: 30 },
    { name: 'Its shapes as SVG', value: await median(15, () => paintDiagram(shapes)), unit: 'ms', target: 100 },
    { name: 'With 1,500 routed lines', value: await median(15, () => paintDiagram(drawn)), unit: 'ms', target: 100 },
    { name: 'The lines routed too', value: await median(3, () => paintDiagram(drawDiagram(body))), unit: 'ms' },
  ]
}
