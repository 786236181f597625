/** "Color Dodge" of "color-dodge". */
export const blendLabel = (mode: string): string =>
  mode
    .split('-')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')
