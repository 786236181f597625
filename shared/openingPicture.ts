// The picture of home that the window shows at its start, as the page gives it to the core.
export interface OpeningFacts {
  width: number
  height: number
  /** Points of the screen for each of the page's. */
  density: number
  dark: boolean
  /** The stored settings that home's look depends on. */
  settings: Record<string, string>
}

const OF_LOOK = /^(ombrix\.home\.|zv\.(view\.last|theme\.|appearance|density|uiZoom|sidebar\.|assistant\.(open|width|mode)|omni\.))/

export const settingsOfLook = (stored: Iterable<readonly [string, string]>): Record<string, string> =>
  Object.fromEntries([...stored].filter(([key]) => OF_LOOK.test(key)))
