// What an import could not keep, by kind and count, as people read it: "2 charts, 1 picture".

const PLURALS = {
  'animated slide': 'animated slides',
  chart: 'charts',
  'column layout': 'column layouts',
  comment: 'comments',
  'conditional format': 'conditional formats',
  diagram: 'diagrams',
  'diagram kept as a list': 'diagrams kept as lists',
  'drawn background': 'drawn backgrounds',
  'drawn text': 'drawn texts',
  'embedded document': 'embedded documents',
  equation: 'equations',
  film: 'films',
  'further header or footer': 'further headers or footers',
  'formula not known here': 'formulas not known here',
  'framed or coloured paragraph': 'framed or coloured paragraphs',
  'hidden column': 'hidden columns',
  'hidden row': 'hidden rows',
  'hidden sheet': 'hidden sheets',
  'hidden slide': 'hidden slides',
  'hidden text': 'hidden texts',
  'link behind a cell': 'links behind cells',
  'link on a slide': 'links on slides',
  'link to another workbook': 'links to other workbooks',
  'macro project': 'macro projects',
  object: 'objects of other programs',
  picture: 'pictures',
  'numbering by letters or words': 'numberings by letters or words',
  'page break': 'page breaks',
  'page colour': 'page colours',
  'page size or direction': 'page sizes or directions',
  'paragraph from right to left': 'paragraphs from right to left',
  'pivot table': 'pivot tables',
  'row height': 'row heights',
  shape: 'shapes',
  sound: 'sounds',
  'struck-out text': 'struck-out texts',
  'suggested change of format': 'suggested changes of format',
  'suggested joining of paragraphs': 'suggested joinings of paragraphs',
  'tab stop': 'tab stops',
  'word or unit beside a number': 'words or units beside numbers',
  'table style': 'table styles',
  'table without lines': 'tables without lines',
} as const
export type Loss = keyof typeof PLURALS

export class Losses {
  readonly #counts = new Map<Loss, number>()

  add(kind: Loss, count = 1): void {
    if (count > 0) this.#counts.set(kind, (this.#counts.get(kind) ?? 0) + count)
  }

  addAll(counts: Readonly<Partial<Record<Loss, number>>>): void {
    for (const [kind, count] of Object.entries(counts)) this.add(kind as Loss, count)
  }

  /** Nothing when all was kept. */
  text(): string | undefined {
    const named = [...this.#counts].map(([kind, count]) => (count === 1 ? `1 ${kind}` : `${count} ${PLURALS[kind]}`))
    return named.length ? named.join(', ') : undefined
  }
}
