// Where the tiles of the workcentre stand. Nothing here changes its input, and no two tiles ever overlap in a result.
import type { Spot } from '../../../../../shared/placement/types.ts'
import { bottomOf, compareTiles, MOST_COLUMNS, type Span, tilesOverlap, type WorkcentreTile } from './grid.ts'

type Tiles = readonly WorkcentreTile[]
/** The least each tile may shrink to. */
export type Mins = Readonly<Record<string, Span>>

export interface WorkcentreLayout {
  cols: number
  items: Record<string, Omit<WorkcentreTile, 'id'>>
  hidden?: string[]
}

export const tilesOf = ({ items }: Pick<WorkcentreLayout, 'items'>): WorkcentreTile[] =>
  Object.entries(items).map(([id, tile]) => ({ ...tile, id }))
export const layoutOf = (cols: number, tiles: Tiles): WorkcentreLayout => ({
  cols,
  items: Object.fromEntries(tiles.map(({ id, ...tile }) => [id, tile])),
})

const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, Math.round(value)))

export function clampTile({ id, x, y, w, h, fixW, fixH }: WorkcentreTile, cols: number, min: Span = { w: 1, h: 1 }): WorkcentreTile {
  const width = within(w, Math.min(cols, Math.max(1, Math.round(min.w))), cols)
  return {
    id,
    x: within(x, 0, cols - width),
    y: Math.max(0, Math.round(y)),
    w: width,
    h: Math.max(1, Math.round(min.h), Math.round(h)),
    ...(fixW && { fixW }),
    ...(fixH && { fixH }),
  }
}

/** Which cells are taken: with a thousand tiles, comparing each with each would take seconds. */
class Room {
  private rows: Uint8Array[] = []
  constructor(tiles: Tiles = []) {
    for (const tile of tiles) this.take(tile)
  }
  isFree({ x, y, w, h }: Span & Spot): boolean {
    for (let row = y; row < Math.min(y + h, this.rows.length); row++) {
      const cells = this.rows[row]
      for (let column = x; column < x + w; column++) if (cells?.[column]) return false
    }
    return true
  }
  take({ x, y, w, h }: Span & Spot) {
    while (this.rows.length < y + h) this.rows.push(new Uint8Array(MOST_COLUMNS))
    for (let row = y; row < y + h; row++) this.rows[row]?.fill(1, x, x + w)
  }
  /** Row by row, from the left. */
  find({ w, h }: Span, cols: number, from = 0): Spot {
    const width = Math.min(cols, w)
    for (let y = from; ; y++) {
      for (let x = 0; x <= cols - width; x++) if (this.isFree({ x, y, w: width, h })) return { x, y }
    }
  }
}

/** Lets every tile rise as far as those before it allow. */
export function packWorkcentreTiles(tiles: Tiles): WorkcentreTile[] {
  const room = new Room()
  return [...tiles].sort(compareTiles).map((tile) => {
    let { y } = tile
    while (y > 0 && room.isFree({ ...tile, y: y - 1 })) y--
    while (!room.isFree({ ...tile, y })) y++
    const placed = { ...tile, y }
    room.take(placed)
    return placed
  })
}

export function pushDownFrom(tiles: Tiles, movedId: string): WorkcentreTile[] {
  const all = tiles.map((tile) => ({ ...tile }))
  const push = (tile: WorkcentreTile, path: ReadonlySet<string>) => {
    // What is pushed goes below this tile, so nothing that is clear of it now can meet it later.
    const covered = all.filter((other) => other !== tile && !path.has(other.id) && tilesOverlap(tile, other))
    for (const other of covered.sort(compareTiles)) {
      if (!tilesOverlap(tile, other)) continue
      other.y = tile.y + tile.h
      push(other, new Set([...path, other.id]))
    }
  }
  const moved = all.find(({ id }) => id === movedId)
  if (moved) push(moved, new Set([movedId]))
  return packWorkcentreTiles(all)
}

function changeTile(tiles: Tiles, id: string, change: Partial<WorkcentreTile>, cols: number, mins: Mins): WorkcentreTile[] {
  if (!tiles.some((tile) => tile.id === id)) return [...tiles]
  return pushDownFrom(
    tiles.map((tile) => (tile.id === id ? clampTile({ ...tile, ...change }, cols, mins[id]) : tile)),
    id,
  )
}
export const moveTile = (tiles: Tiles, id: string, { x, y }: Spot, cols: number, mins: Mins) => changeTile(tiles, id, { x, y }, cols, mins)
export const resizeTile = (tiles: Tiles, id: string, { w, h }: Span, cols: number, mins: Mins) =>
  changeTile(tiles, id, { w, h }, cols, mins)

export type TileEdge = 'r' | 'b' | 'rb'

/** `shown`: the grown tiles that the user sees. A size set by hand starts from there and stops growing. */
export function resizeTileFromEdge(
  base: Tiles,
  shown: Tiles,
  id: string,
  size: Span,
  edge: TileEdge,
  cols: number,
  mins: Mins,
): WorkcentreTile[] {
  const own = base.find((tile) => tile.id === id)
  const seen = shown.find((tile) => tile.id === id)
  if (!own || !seen) return [...base]
  const [wide, high] = [edge !== 'b', edge !== 'r']
  const started: WorkcentreTile = {
    ...own,
    x: wide || own.fixW ? seen.x : own.x,
    y: high || own.fixH ? seen.y : own.y,
    ...(wide && { fixW: true }),
    ...(high && { fixH: true }),
  }
  const tiles = base.map((tile) => (tile.id === id ? started : tile))
  return resizeTile(tiles, id, { w: wide ? size.w : own.w, h: high ? size.h : own.h }, cols, mins)
}

export const clearTileFix = (tiles: Tiles, wanted: string): WorkcentreTile[] =>
  tiles.map((tile) => {
    const { id, x, y, w, h } = tile
    return id === wanted ? { id, x, y, w, h } : tile
  })

export function dropTileAt(tiles: Tiles, tile: WorkcentreTile, cell: Spot, cols: number, mins: Mins): WorkcentreTile[] {
  const rest = tiles.filter(({ id }) => id !== tile.id)
  return moveTile([...rest, clampTile({ ...tile, ...cell }, cols, mins[tile.id])], tile.id, cell, cols, mins)
}

export function rescaleTiles(tiles: Tiles, from: number, to: number, mins: Mins): WorkcentreTile[] {
  if (from === to) return packWorkcentreTiles(tiles.map((tile) => clampTile(tile, to, mins[tile.id])))
  const ratio = to / from
  const room = new Room()
  const placed: WorkcentreTile[] = []
  for (const tile of [...tiles].sort(compareTiles)) {
    const scaled = { ...tile, x: Math.round(tile.x * ratio), w: Math.max(1, Math.round(tile.w * ratio)) }
    const next = clampTile(scaled, to, mins[tile.id])
    const put = room.isFree(next) ? next : { ...next, ...room.find(next, to, next.y) }
    room.take(put)
    placed.push(put)
  }
  return packWorkcentreTiles(placed)
}

export interface TiledWidget {
  id: string
  span: Span
}

/** The layout for these widgets: what is saved, brought to this width, and room for what is new. */
export function reconcileWorkcentre(
  saved: WorkcentreLayout | null,
  widgets: readonly TiledWidget[],
  cols: number,
  mins: Mins,
  pending: Readonly<Record<string, Spot>> = {},
): WorkcentreLayout {
  const ids = new Set(widgets.map(({ id }) => id))
  const savedCols = saved && saved.cols > 0 ? saved.cols : cols
  const kept = (saved ? tilesOf(saved) : []).filter(({ id }) => ids.has(id)).map((tile) => clampTile(tile, savedCols, mins[tile.id]))
  let tiles = rescaleTiles(kept, savedCols, cols, mins)
  const has = new Set(tiles.map(({ id }) => id))
  const room = new Room(tiles)
  for (const { id, span } of widgets) {
    if (has.has(id)) continue
    const tile = clampTile({ id, x: 0, y: 0, ...span }, cols, mins[id])
    const put = { ...tile, ...room.find(tile, cols) }
    room.take(put)
    tiles.push(put)
  }
  tiles = packWorkcentreTiles(tiles)
  // The first one moves last, so that it gets the place when several want it.
  for (const { id } of [...widgets].reverse()) {
    const cell = pending[id]
    if (cell) tiles = moveTile(tiles, id, cell, cols, mins)
  }
  return { ...layoutOf(cols, tiles), ...(saved?.hidden?.length && { hidden: saved.hidden }) }
}

/** Widens and then heightens the tiles into whatever is free, the first tile first. */
export function growTilesToFill(tiles: Tiles, cols: number, minRows: number): WorkcentreTile[] {
  const rows = Math.max(Math.floor(Math.max(0, minRows)), bottomOf(tiles))
  const grown = tiles.map((tile) => ({ ...tile })).sort(compareTiles)
  if (!grown.length || cols <= 0 || rows <= 0) return grown
  const taken = new Uint8Array(cols * rows)
  const mark = (x: number, y: number, w: number, h: number) => {
    for (let row = y; row < Math.min(rows, y + h); row++) taken.fill(1, row * cols + x, row * cols + Math.min(cols, x + w))
  }
  const take = (x: number, y: number, w: number, h: number): boolean => {
    if (x < 0 || y < 0 || x + w > cols || y + h > rows) return false
    for (let row = y; row < y + h; row++) for (let column = x; column < x + w; column++) if (taken[row * cols + column]) return false
    mark(x, y, w, h)
    return true
  }
  for (const { x, y, w, h } of grown) mark(x, y, w, h)
  for (let changed = true; changed; ) {
    changed = false
    const grow = (run: () => void) => {
      run()
      changed = true
    }
    for (const tile of grown) {
      if (tile.fixW) continue
      while (take(tile.x + tile.w, tile.y, 1, tile.h)) grow(() => tile.w++)
      while (take(tile.x - 1, tile.y, 1, tile.h)) {
        grow(() => {
          tile.x--
          tile.w++
        })
      }
    }
    for (const tile of grown) {
      if (tile.fixH) continue
      while (take(tile.x, tile.y + tile.h, tile.w, 1)) grow(() => tile.h++)
      while (take(tile.x, tile.y - 1, tile.w, 1)) {
        grow(() => {
          tile.y--
          tile.h++
        })
      }
    }
  }
  return grown
}

export const KEEP_OUT = '__corner-keep-out__'

/** Leaves room at the lower right, where the window's own controls float. */
export function layoutWithCornerKeepOut(
  tiles: Tiles,
  cols: number,
  minRows: number,
  keepRows: number,
): { shown: WorkcentreTile[]; keep: WorkcentreTile | null } {
  const grown = growTilesToFill(tiles, cols, minRows)
  if (keepRows <= 0 || cols <= 0 || !tiles.length) return { shown: grown, keep: null }
  const lastRow = Math.max(Math.floor(minRows), bottomOf(grown))
  const corner = grown.find(({ x, y, w, h }) => x + w === cols && y + h === lastRow)
  const base = tiles.find(({ id }) => id === corner?.id)
  if (!corner || !base) return { shown: grown, keep: null }
  const cut = lastRow - keepRows
  const keep = (y: number): WorkcentreTile => ({ id: KEEP_OUT, x: corner.x, y, w: corner.w, h: keepRows, fixW: true, fixH: true })
  if (base.y + base.h <= cut && cut > corner.y) {
    return { shown: grown.map((tile) => (tile === corner ? { ...tile, h: cut - tile.y } : tile)), keep: keep(cut) }
  }
  const below = keep(lastRow)
  const shown = growTilesToFill([...tiles, below], cols, lastRow + keepRows).filter(({ id }) => id !== KEEP_OUT)
  return { shown, keep: below }
}
