// A Word file as markup and page set-up.
import mammoth from 'mammoth'
import type { DocPageSetup } from '../../../shared/writing/pageSetup.ts'
import { Losses } from '../losses.ts'
import { all, first, type OfficeParts, openParts } from '../package.ts'
import { packAgain, Refusal, refuseOle } from '../unpack.ts'
import { withChanges } from './changedPictures.ts'
import type { WordComment } from './comments.ts'
import { parseDocxPageSetup, runningText } from './pageSetup.ts'
import { lookName, prepareWord, SIDES } from './prepare.ts'
import { ALIGNED, restoreMarkup } from './restore.ts'
import { HIGHLIGHT_NAMES } from './tree.ts'
import { paperTwips } from './write.ts'

export interface ReadWord {
  html: string
  page?: DocPageSetup
  notKept?: string
  /** Only when the reader has a place for them. */
  comments?: readonly WordComment[]
}

interface WordNode {
  type?: string
  alignment?: string | null
  styleName?: string | null
  numbering?: unknown
  children?: WordNode[]
}

/** Styles that become more than a paragraph. */
const MEANT = /^(?:(?:intense )?quote|code|horizontal line|table heading|list continue|footnote|endnote|annotation|heading)/i

/** The converter maps names of styles only, so an aligned paragraph gets a name of its own. */
function nameAlignments(node: WordNode): WordNode {
  const children = node.children?.map(nameAlignments)
  // An item would be none any more.
  const alignment = node.type === 'paragraph' && !node.numbering ? SIDES[node.alignment ?? ''] : undefined
  const name = node.styleName ?? ''
  const heading = /^heading [1-6]$/i.test(name) ? name.toLowerCase() : ''
  const isNamed = alignment && (heading || !MEANT.test(name))
  return { ...node, ...(children && { children }), ...(isNamed && { styleName: `${heading || 'normal'} ${alignment}` }) }
}

const STYLES = [
  'u => u',
  ...HIGHLIGHT_NAMES.map((name) => `highlight[color='${name}'] => mark.${name}`),
  'highlight => mark',
  "r[style-name='Code Char'] => code",
  "p[style-name='Quote'] => blockquote > p:fresh",
  "p[style-name='Intense Quote'] => blockquote > p:fresh",
  "p[style-name='Code'] => pre:separator('\\n')",
  "p[style-name='Horizontal Line'] => hr:fresh",
  "p[style-name='Table Heading'] => p.head:fresh",
  "p[style-name='Table Heading Small'] => p.head:fresh",
  ...[1, 2, 3, 4, 5].map((depth) => {
    const name = depth > 1 ? `List Continue ${depth}` : 'List Continue'
    return `p[style-name='${name}'] => ${'ul|ol > li > '.repeat(depth)}p:fresh`
  }),
  ...ALIGNED.flatMap((alignment) => [
    `p[style-name='normal ${alignment}'] => p.${alignment}:fresh`,
    ...[1, 2, 3, 4, 5, 6].map((level) => `p[style-name='heading ${level} ${alignment}'] => h${level}.${alignment}:fresh`),
  ]),
]

const SHOWN = /^image\/(?:png|jpe?g|gif|webp|svg\+xml|bmp)$/i

/** Pixels between the margins. */
function roomOf({ size, orientation, margin }: DocPageSetup): number {
  const { width, height } = paperTwips[size]
  return (orientation === 'landscape' ? height : width) / 15 - (margin.left + margin.right) * 96
}

function readPage(parts: Readonly<Record<string, Uint8Array>>): DocPageSetup | undefined {
  try {
    const decoder = new TextDecoder()
    const texts = Object.entries(parts).filter(([name]) => /\.(?:xml|rels)$/i.test(name))
    return parseDocxPageSetup(new Map(texts.map(([name, part]) => [name, decoder.decode(part)])))
  } catch {
    return undefined
  }
}

/** A document here has one line at the head and one at the foot, of words alone. */
function countRunningLosses(parts: OfficeParts, page: DocPageSetup | undefined, losses: Losses): void {
  const kept = [page?.header?.text, page?.footer?.text].map((text) => plain(text ?? ''))
  for (const name of parts.names.filter((one) => /^word\/(?:header|footer)\d*\.xml$/i.test(one))) {
    const root = parts.root(name)
    losses.add('picture', all(root, 'a:blip').length || all(root, 'v:imagedata').length)
    const shapes = all(root, 'wps:wsp').length ? all(root, 'wps:wsp') : ['v:shape', 'v:oval', 'v:rect'].flatMap((one) => all(root, one))
    losses.add('shape', shapes.filter((shape) => !first(shape, 'w:txbxContent') && !first(shape, 'v:imagedata')).length)
    const text = plain(runningText(new TextDecoder().decode(parts.all[name])))
    const isKept = kept.some((one) => one && (one.includes(text) || text.includes(one)))
    if (/\p{L}{2}/u.test(text) && !isKept) losses.add('further header or footer')
  }
}
/** Twips. */
const ALIKE = 300
/** All pages are alike here, and as large as one of two papers. */
function countOtherPages(xml: string, { size, orientation }: DocPageSetup, losses: Losses): void {
  const { width, height } = paperTwips[size]
  const kept = orientation === 'landscape' ? [height, width] : [width, height]
  const papers = new Set(
    xml.match(/<w:pgSz\b[^>]*>/g)?.map((tag) => ['w', 'h'].map((side) => new RegExp(`w:${side}="(\\d+)"`).exec(tag)?.[1]).join()),
  )
  const isOther = (paper: string) => paper.split(',').some((length, at) => !!length && Math.abs(Number(length) - (kept[at] ?? 0)) > ALIKE)
  losses.add('page size or direction', [...papers].filter(isOther).length)
}
const plain = (text: string) => text.replace(/\s+/g, '')

export async function readWord(bytes: Uint8Array, { takesComments = false } = {}): Promise<ReadWord> {
  refuseOle(bytes)
  const parts = openParts(bytes)
  const main = parts.names.find((name) => /^word\/document\d*\.xml$/i.test(name))
  if (!main) throw new Refusal('it is no Word document')
  const losses = new Losses()
  const { xml, notes, looks, columns, shades, comments, drawn, pictures } = prepareWord(parts, main, losses)
  if (!takesComments) losses.add('comment', comments.length)
  const rewritten = Object.entries({ ...notes, [main]: xml }).map(([name, text]) => [name, new TextEncoder().encode(text)] as const)
  const prepared = packAgain({ ...parts.all, ...Object.fromEntries(rewritten) })
  const { value } = await mammoth.convertToHtml(
    { buffer: Buffer.from(prepared) },
    {
      styleMap: [...STYLES, ...looks.map((_, index) => `r.${lookName(index)} => span.${lookName(index)}`)],
      ignoreEmptyParagraphs: false,
      externalFileAccess: false,
      transformDocument: nameAlignments,
      convertImage: mammoth.images.imgElement(async (image) => {
        if (SHOWN.test(image.contentType)) return { src: `data:${image.contentType};base64,${await image.readAsBase64String()}` }
        losses.add('picture')
        return { src: '' }
      }),
    },
  )
  const page = readPage({ ...parts.all, ...Object.fromEntries(rewritten.filter(([name]) => name !== main)) })
  countRunningLosses(parts, page, losses)
  if (page) countOtherPages(xml, page, losses)
  const room = page && roomOf(page)
  const html = restoreMarkup(await withChanges(value, pictures), { pictures, drawn, looks, columns, shades, ...(room && { room }) })
  const notKept = losses.text()
  return { html, ...(page && { page }), ...(notKept && { notKept }), ...(takesComments && comments.length > 0 && { comments }) }
}
