// For calls that check their own arguments: what is of the wrong kind counts as missing.
export const asTexts = (value: unknown): string[] => (Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [])
export const asText = (value: unknown): string => (typeof value === 'string' ? value : '')
