export interface Cell {
  r: number
  c: number
}
/** Inclusive; the first row and column before the last. */
export interface Selection {
  r0: number
  c0: number
  r1: number
  c1: number
}
export type Direction = 'down' | 'up' | 'left' | 'right'
/** What ends an entry and goes on to the next cell. */
export type LeavingKey = 'Enter' | 'Tab' | 'Arrow'

export const holds = ({ r0, c0, r1, c1 }: Selection, r: number, c: number): boolean => r >= r0 && r <= r1 && c >= c0 && c <= c1
export const spanOf = (one: Cell, other: Cell): Selection => ({
  r0: Math.min(one.r, other.r),
  c0: Math.min(one.c, other.c),
  r1: Math.max(one.r, other.r),
  c1: Math.max(one.c, other.c),
})
