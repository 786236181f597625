// The two outside services behind the map: one finds places, one draws them.
import { isObject } from '../../../../shared/records/common.ts'
import type { Place, Tile } from './mapTiles.ts'

export const ATTRIBUTION = '© OpenStreetMap contributors'
export const tileAddress = ({ zoom, column, row }: Tile): string => `https://tile.openstreetmap.org/${zoom}/${column}/${row}.png`
export const placeAddress = ({ lat, lon }: Place, zoom: number): string =>
  `https://www.openstreetmap.org/#map=${zoom}/${lat.toFixed(5)}/${lon.toFixed(5)}`

export interface FoundPlace extends Place {
  label: string
}
/** The best match, or null without one. */
export async function findPlace(query: string, signal: AbortSignal): Promise<FoundPlace | null> {
  const parameters = new URLSearchParams({ q: query, format: 'jsonv2', limit: '1' })
  const answer = await fetch(`https://nominatim.openstreetmap.org/search?${parameters}`, { signal })
  if (!answer.ok) throw new Error(`The service answered ${answer.status}.`)
  const [first] = (await answer.json()) as unknown[]
  if (!isObject(first)) return null
  const [lat, lon] = [Number(first.lat), Number(first.lon)]
  return Number.isFinite(lat) && Number.isFinite(lon) ? { lat, lon, label: String(first.display_name ?? '') } : null
}
