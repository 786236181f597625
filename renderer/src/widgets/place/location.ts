// The place that a widget keeps.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { clampZoom, type Place, ZOOM } from './mapTiles.ts'

export interface LocationContent {
  query: string
  pin: Place | null
  label: string
  zoom: number
}
export function readLocation(content: string): LocationContent {
  const stored = parseJson(content)
  const { query, lat, lon, label, zoom } = isObject(stored) ? stored : {}
  return {
    query: typeof query === 'string' ? query : '',
    pin: typeof lat === 'number' && typeof lon === 'number' ? { lat, lon } : null,
    label: typeof label === 'string' ? label : '',
    zoom: typeof zoom === 'number' ? clampZoom(zoom) : ZOOM.first,
  }
}
