// Reading numbers out of stored records.
export const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
export const clampNumber = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))
/** Between 0 and 1. */
export const unit01 = (value: unknown, otherwise: number): number => (isNumber(value) ? clampNumber(value, 0, 1) : otherwise)

/** For a record that is put together field by field. */
export type Draft<Kind> = { -readonly [Key in keyof Kind]: Kind[Key] }
export type Stored = Record<string, unknown>
export const storedList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
