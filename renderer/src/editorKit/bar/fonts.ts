// The fonts that texts can be set in: those that come with the window, then those that nearly every computer has.

const SHIPPED = ['Inter', 'Atkinson Hyperlegible', 'Lexend', 'Patrick Hand'] as const
const COMMON = ['Arial', 'Georgia', 'Times New Roman', 'Verdana', 'Courier New'] as const
export const OFFICE_FONTS: readonly string[] = [...SHIPPED, ...COMMON]

const asked = new Set<string>()

/** Loads a shipped font when it is first drawn with. Returns the family's name. */
export function ensureOfficeFont(family: string): string {
  const name = fontName(family)
  if (!asked.has(name)) {
    asked.add(name)
    if ((SHIPPED as readonly string[]).includes(name)) void document.fonts?.load(`16px "${name}"`).catch(() => undefined)
  }
  return name
}

/** The first family of a CSS font list, without its quotes. */
export const fontName = (family: string): string =>
  family
    .split(',')[0]
    ?.trim()
    .replace(/^["']|["']$/g, '') ?? ''
