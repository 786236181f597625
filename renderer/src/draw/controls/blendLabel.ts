/** "Color dodge", as a line of a list. */
export const blendWords = (mode: string): string => mode.charAt(0).toUpperCase() + mode.slice(1).replace('-', ' ')

/** "Color Dodge" of "color-dodge". */
export const blendLabel = (mode: string): string =>
  mode
    .split('-')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
