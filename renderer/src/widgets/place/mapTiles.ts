// The world as square pictures: which of them a view shows, and where a place lies on them.
export const TILE = 256
export const ZOOM = { least: 2, most: 19, first: 16 }

export interface Place {
  lat: number
  lon: number
}
export interface Size {
  width: number
  height: number
}
export interface Tile {
  key: string
  zoom: number
  column: number
  row: number
  left: number
  top: number
}

export const clampZoom = (zoom: number): number => Math.min(ZOOM.most, Math.max(ZOOM.least, Math.round(zoom)))

/** In pixels from the north-west corner of the world. */
export function toPixels({ lat, lon }: Place, zoom: number): { x: number; y: number } {
  const world = TILE * 2 ** zoom
  const angle = (lat * Math.PI) / 180
  return { x: ((lon + 180) / 360) * world, y: ((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * world }
}
export function fromPixels({ x, y }: { x: number; y: number }, zoom: number): Place {
  const world = TILE * 2 ** zoom
  const lon = ((((x / world) * 360) % 360) + 360) % 360
  const edge = Math.min(world, Math.max(0, y))
  return { lon: lon - 180, lat: (Math.atan(Math.sinh(Math.PI * (1 - (2 * edge) / world))) * 180) / Math.PI }
}

export function mapTilesForView(centre: Place, zoom: number, { width, height }: Size): Tile[] {
  const count = 2 ** zoom
  const middle = toPixels(centre, zoom)
  const left = middle.x - width / 2
  const top = middle.y - height / 2
  const first = { column: Math.floor(left / TILE), row: Math.floor(top / TILE) }
  const tiles: Tile[] = []
  for (let row = first.row; row <= first.row + Math.ceil(height / TILE); row++) {
    if (row < 0 || row >= count) continue
    for (let at = first.column; at <= first.column + Math.ceil(width / TILE); at++) {
      // East of the last column the world begins again.
      const column = ((at % count) + count) % count
      tiles.push({ key: `${zoom}/${at}/${row}`, zoom, column, row, left: at * TILE - left, top: row * TILE - top })
    }
  }
  return tiles
}
