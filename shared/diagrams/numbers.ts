// The one way in which computed coordinates become text: hundredths, no
// trailing zeros, no negative zero.

export function fmt(value: number): string {
  return String(Math.round(value * 100) / 100 || 0)
}

/** Templates of path data: every number in them goes through `fmt`. */
export function path(texts: TemplateStringsArray, ...values: (number | string)[]): string {
  let out = texts[0] ?? ''
  for (let i = 0; i < values.length; i++) {
    const value = values[i] as number | string
    out += (typeof value === 'number' ? fmt(value) : value) + texts[i + 1]
  }
  return out
}
