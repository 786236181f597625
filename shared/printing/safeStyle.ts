// Values that documents bring along for styles. What could end its rule and begin another one is dropped.

export const safeColor = (color: string | undefined): string =>
  color && /^(?:#[\da-f]{3,8}|rgba?\([\d\s.,%]+\))$/i.test(color) ? color : ''
export const safeFont = (font: string | undefined): string => (font && /^[\w ,'"-]+$/.test(font) ? font : '')

/** Without what has no value; ready for a style attribute. */
export const styleText = (rules: Readonly<Record<string, string | number | false | null | undefined>>): string =>
  Object.entries(rules)
    .filter(([, value]) => value !== undefined && value !== null && value !== false && value !== '')
    .map(([name, value]) => `${name}:${value}`)
    .join(';')
    .replaceAll('"', '&quot;')
