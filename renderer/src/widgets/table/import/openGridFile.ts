// Lets the user choose a file and reads the rows in it.
import type { Grid } from '../../../../../shared/grids.ts'
import { api } from '../../../lib/api/index.ts'
import { showNotice } from '../../../lib/notice/notices.ts'

export interface GridFile {
  name: string
  grid: Grid
}

/** Null when nothing was chosen, or when the file could not be read, which the user is told. */
export async function openGridFile(): Promise<GridFile | null> {
  const fail = (text: string) => {
    showNotice({ text, icon: 'error_outline' }, 8000)
    return null
  }
  try {
    const path = await api.fileImport.pickGrid()
    if (!path) return null
    const name = path.split(/[\\/]/).at(-1) ?? path
    const read = await api.fileImport.parseGrid(path)
    if (!read.ok) return fail(read.error)
    return read.grid.headers.length ? { name, grid: read.grid } : fail(`There are no rows in ${name}.`)
  } catch (error) {
    console.error('[tables] a file could not be read', error)
    return fail('That file could not be read. Your table is unchanged.')
  }
}
