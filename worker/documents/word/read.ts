// A Word file as markup and page set-up.
import mammoth from 'mammoth'
import type { DocPageSetup } from '../../../shared/writing/pageSetup.ts'
import { refuseOle, unpack } from '../unpack.ts'
import { parseDocxPageSetup } from './pageSetup.ts'
import { ALIGNED, restoreMarkup } from './restore.ts'
import { HIGHLIGHT_NAMES } from './tree.ts'

export interface ReadWord {
  html: string
  page?: DocPageSetup
}

interface WordNode {
  type?: string
  alignment?: string | null
  styleName?: string | null
  children?: WordNode[]
}

const ALIGNMENTS: Readonly<Record<string, (typeof ALIGNED)[number]>> = { center: 'center', right: 'right', end: 'right', both: 'justify' }

/** The converter maps names of styles only, so an aligned paragraph gets a name of its own. */
function nameAlignments(node: WordNode): WordNode {
  const children = node.children?.map(nameAlignments)
  const alignment = node.type === 'paragraph' ? ALIGNMENTS[node.alignment ?? ''] : undefined
  const name = node.styleName ?? ''
  const isNamed = alignment && (!name || /^(?:normal|heading [1-6])$/i.test(name))
  return { ...node, ...(children && { children }), ...(isNamed && { styleName: `${name.toLowerCase() || 'normal'} ${alignment}` }) }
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

function readPage(parts: Readonly<Record<string, Uint8Array>>): DocPageSetup | undefined {
  try {
    const decoder = new TextDecoder()
    return parseDocxPageSetup(new Map(Object.entries(parts).map(([name, part]) => [name, decoder.decode(part)])))
  } catch {
    return undefined
  }
}

/** The converter leaves them out. Where they do not answer to its pictures one by one, nothing is known. */
function pictureWidths(main: Uint8Array | undefined, html: string): number[] {
  const found = [...new TextDecoder().decode(main).matchAll(/<wp:extent\b[^>]*\scx="(\d+)"/g)]
  const widths = found.map((match) => Math.round(Number(match[1]) / 9525))
  return widths.length === html.match(/<img\b/g)?.length && widths.every((width) => width > 0) ? widths : []
}

export async function readWord(bytes: Uint8Array): Promise<ReadWord> {
  refuseOle(bytes)
  // Also looks at the sizes, which the converter does not.
  const parts = unpack(bytes, (name) => /\.(?:xml|rels)$/i.test(name))
  const { value } = await mammoth.convertToHtml(
    { buffer: Buffer.from(bytes) },
    {
      styleMap: STYLES,
      ignoreEmptyParagraphs: false,
      externalFileAccess: false,
      transformDocument: nameAlignments,
      convertImage: mammoth.images.imgElement(async (image) => ({
        src: SHOWN.test(image.contentType) ? `data:${image.contentType};base64,${await image.readAsBase64String()}` : '',
      })),
    },
  )
  const page = readPage(parts)
  return { html: restoreMarkup(value, pictureWidths(parts['word/document.xml'], value)), ...(page && { page }) }
}
