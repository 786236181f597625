// The charts of a tab as they go to paper.
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { chartPictureNow } from '../../editorKit/index.ts'
import { chartDataFromRange, readChart } from './chartSpec.ts'

const [WIDTH, HEIGHT] = [480, 220]

export function chartSnapshots(sheet: Sheet, cellText: (r: number, c: number) => string) {
  const snapshots: Record<string, { html: string; w: number; h: number }> = {}
  for (const stored of sheet.charts ?? []) {
    const spec = readChart(stored)
    const data = chartDataFromRange(spec, cellText, sheet.columns)
    const picture = chartPictureNow({ type: spec.type, data, stacked: spec.stacked }, WIDTH, HEIGHT)
    // The address is of our own making: base64 holds nothing that could end the attribute.
    if (picture) snapshots[stored.id] = { html: `<img src="${picture}" width="${WIDTH}" height="${HEIGHT}" alt="">`, w: WIDTH, h: HEIGHT }
  }
  return snapshots
}
