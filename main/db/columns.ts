// Turns the fields of a record into the columns of its row, refusing values that do not belong there.

export type ColumnKind = 'text' | 'text or none' | 'number' | 'number or none' | 'flag'
export type ColumnShape<Field extends string> = Readonly<Record<Field, readonly [column: string, kind: ColumnKind]>>

/** The columns of the fields given; fields that are absent or unknown are left out. */
export function toColumns<Field extends string>(shape: ColumnShape<Field>, fields: Readonly<{ [F in NoInfer<Field>]?: unknown }>) {
  const columns: Record<string, string | number | null> = {}
  for (const field of Object.keys(shape) as Field[]) {
    const value = fields[field]
    if (value === undefined || !Object.hasOwn(fields, field)) continue
    const [column, kind] = shape[field]
    const stored = kind === 'flag' && typeof value === 'boolean' ? Number(value) : value
    const fits =
      (stored === null && kind.endsWith('none')) ||
      (kind.startsWith('text') ? typeof stored === 'string' : typeof stored === 'number' && Number.isFinite(stored))
    if (!fits) throw new Error(`That change could not be saved: "${field}" has a value that does not belong there.`)
    columns[column] = stored as string | number | null
  }
  return columns
}
