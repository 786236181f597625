// The pictures in what was shared. Without all that draws the rest: a visitor's first one would have to wait for that.
import { isObject } from '../../shared/records/common.ts'

export const MOST_WIDGETS = 1000
export const MOST_DESKS = 100
export const PICTURE = /^data:(image\/(?:png|jpeg|webp));base64,([\w+/=]+)$/

type Fields = Record<string, unknown>
const listOf = (value: unknown, most: number): Fields[] => (Array.isArray(value) ? value.filter(isObject).slice(0, most) : [])

/** Of one widget, wherever the snapshot has it. */
export function pictureIn(snapshot: unknown, widgetId: string): { mimeType: string; bytes: Buffer } | null {
  const { task, tasks, widget } = isObject(snapshot) ? snapshot : {}
  const desks = listOf([task, ...listOf(tasks, MOST_DESKS)], MOST_WIDGETS)
  const widgets = [widget, ...desks.flatMap((desk) => listOf(desk.widgets, MOST_WIDGETS))]
  const { picture } = widgets.filter(isObject).find(({ id }) => id === widgetId) ?? {}
  const [, mimeType, data] = PICTURE.exec(typeof picture === 'string' ? picture : '') ?? []
  return mimeType && data ? { mimeType, bytes: Buffer.from(data, 'base64') } : null
}
