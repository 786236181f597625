// What an import tells of itself: what came in, and what did not or not as it was.

/** "1 mask", "2 masks and 1 pattern". */
const joined = (items: readonly string[]): string =>
  items.length < 3 ? items.join(' and ') : `${items.slice(0, -1).join(', ')} and ${items.at(-1)}`

const PLURALS: Readonly<Record<string, string>> = {
  'embedded HTML (foreignObject)': 'embedded HTML parts (foreignObject)',
  'clipping path made of text': 'clipping paths made of text',
}
const COUNTS = {
  paths: ['path', 'paths'],
  groups: ['group', 'groups'],
  clipGroups: ['clipping group', 'clipping groups'],
  texts: ['text object', 'text objects'],
  images: ['image', 'images'],
} as const

interface Entry {
  count: number
  one: string
  /** "{n}" stands for the count. */
  many: string
  /** Something is missing or looks different. */
  loss: boolean
}

export class SvgImportReport {
  readonly counts: Record<keyof typeof COUNTS, number> = { paths: 0, groups: 0, clipGroups: 0, texts: 0, images: 0 }
  readonly #entries = new Map<string, Entry>()
  readonly #rasterised = new Map<string, number>()

  note(key: string, one: string, many = '', loss = true): void {
    const entry = this.#entries.get(key)
    if (entry) entry.count++
    else this.#entries.set(key, { count: 1, one, many, loss })
  }
  raster(reason: string): void {
    this.#rasterised.set(reason, (this.#rasterised.get(reason) ?? 0) + 1)
  }
  get hasLosses(): boolean {
    return this.#rasterised.size > 0 || [...this.#entries.values()].some(({ loss }) => loss)
  }
  /** How many parts became pictures. */
  get pictured(): number {
    return [...this.#rasterised.values()].reduce((sum, count) => sum + count, 0)
  }
  lines(): string[] {
    const reasons = [...this.#rasterised].map(([reason, count]) => `${count} ${count === 1 ? reason : (PLURALS[reason] ?? `${reason}s`)}`)
    const isOne = this.pictured === 1
    const pictures = isOne
      ? 'was not editable here and was rasterised as an embedded image.'
      : 'were not editable here and were rasterised as an embedded image.'
    const entries = [...this.#entries.values()]
    return [
      ...(reasons.length ? [`${joined(reasons)} ${pictures}`] : []),
      ...[...entries.filter(({ loss }) => loss), ...entries.filter(({ loss }) => !loss)].map(({ count, many, one }) =>
        count === 1 || !many ? one : many.replace('{n}', String(count)),
      ),
    ]
  }
  get summary(): string {
    const found = Object.entries(COUNTS).flatMap(([kind, [one, many]]) => {
      const count = this.counts[kind as keyof typeof COUNTS]
      return count ? [`${count} ${count === 1 ? one : many}`] : []
    })
    return found.length ? `Imported ${joined(found)}.` : 'Nothing in the file could be imported.'
  }
}
