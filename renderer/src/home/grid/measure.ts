// How the grid follows from the room it has.
export const GAP = 12
export const columnsFor = (width: number): number => (width < 600 ? 4 : width < 900 ? 8 : 12)
export const cellFor = (width: number, cols: number): number => (width - (cols - 1) * GAP) / cols
