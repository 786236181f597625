import { any, object } from '../bridge/family.ts'
import { checkArgs } from '../main/calls/guard.ts'
import { median, type Row } from './row.ts'

export const title = 'Bridge'

export async function run(): Promise<Row[]> {
  const widget = (k: number) => ({ id: `w${k}`, title: 'Note', x: k, y: 20, pinned: false, color: null, size: { width: 260, height: 200 } })
  // Ten values a widget, and the list itself.
  const widgets = Array.from({ length: 9999 }, (_, k) => widget(k))
  const check = () => {
    if (checkArgs([any, object], [widgets, {}])) throw new Error('The values should pass.')
  }
  return [{ name: 'check of the arguments of one call, 100,000 values', value: await median(50, check), unit: 'ms', target: 5 }]
}
