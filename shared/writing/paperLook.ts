// How a document looks on paper, for the PDF, the web page and the Word file. The editor's page shows the same:
// `renderer/src/writing/page/DocCanvas.module.css` and `lib/richText/richText.module.css` hold these sizes too.
import { type HeadingStyles, headingStylesCss } from './headingStyles.ts'

export const PAPER_FONT = 'Inter'
/** Pixels. */
export const PAPER_TEXT = { size: 15, line: 25, gap: 12 }

export interface HeadingLook {
  size: number
  line: number
  /** The room above and below, in place of that between paragraphs. */
  above: number
  below: number
}
export const PAPER_HEADINGS: Readonly<Record<1 | 2 | 3 | 4 | 5 | 6, HeadingLook>> = {
  1: { size: 28, line: 36, above: 26, below: 18 },
  2: { size: 22, line: 30, above: 26, below: 12 },
  3: { size: 18, line: 26, above: 26, below: 8 },
  4: { size: 16, line: 22, above: 26, below: 8 },
  5: { size: 15, line: 20, above: 26, below: 8 },
  6: { size: 15, line: 20, above: 26, below: 8 },
}

const headings = Object.entries(PAPER_HEADINGS)
  .map(([level, { size, line, above, below }]) => {
    const heading = `.paper > h${level}`
    return `.paper h${level}{font-size:${size}px;line-height:${(line / size).toFixed(3)}}${heading}:not(:first-child){margin-top:${above}px}${heading} + *{margin-top:${below}px}`
  })
  .join('\n')

const { size, line, gap } = PAPER_TEXT

/** Pixels. A page has no room for a picture higher than its text, and would cut it; a few lines go with it. */
export const tallestPicture = (textHeight: number): number => Math.max(1, textHeight - 6 * size)

/** For a body of the class "paper". */
export const paperCss = (styles: HeadingStyles = {}): string => `
*, *::before, *::after { box-sizing: border-box; margin: 0; padding: 0; }
.paper { color: #1c1917; font: 400 ${size}px/${line}px ${PAPER_FONT}, system-ui, sans-serif; line-height: ${line / size}; white-space: break-spaces; overflow-wrap: anywhere; font-variant-ligatures: none; }
.paper > * + * { margin-top: ${gap}px; }
${headings}
h1, h2, h3, h4, h5, h6 { font-weight: 600; break-after: avoid; }
h1 { letter-spacing: -0.02em; } h2 { letter-spacing: -0.01em; }
p:empty::before { content: "\\200b"; }
ul, ol { padding-left: 1.4em; } li { padding: 1px 0; } li + li, li > :is(ul, ol) { margin-top: 0.2em; } li::marker { color: #78716c; }
ul[data-type="taskList"] { padding: 0; list-style: none; accent-color: #57534e; }
ul[data-type="taskList"] li { display: flex; gap: 0.6em; } ul[data-type="taskList"] li > div { flex: 1; min-width: 0; } ul[data-type="taskList"] label { height: 1lh; }
li[data-checked="true"] > div > p { color: #78716c; text-decoration: line-through; }
blockquote { padding-left: 0.9em; border-left: 3px solid rgb(28 25 23 / 0.2); color: #57534e; }
:not(pre) > code { padding: 0.1em 0.35em; border-radius: 4px; background: #f2f2f1; font-family: ui-monospace, "Liberation Mono", monospace; font-size: 0.88em; }
pre { padding: 10px 12px; border-radius: 6px; background: #f5f5f6; font: 400 12px/20px ui-monospace, "Liberation Mono", monospace; white-space: pre-wrap; }
hr { height: 1px; border: 0; background: rgb(28 25 23 / 0.2); } .paper > hr { margin: 1.1em 0; }
a { color: #5b3fb0; text-underline-offset: 2px; }
mark { border-radius: 2px; background: #fdf0c4; color: #1c1917; }
table { width: 100%; max-width: 100% !important; min-width: 0 !important; border-collapse: collapse; table-layout: fixed; } col { min-width: 0 !important; }
th, td { padding: 5px 6px; border: 1px solid rgb(28 25 23 / 0.14); text-align: left; vertical-align: top; overflow-wrap: anywhere; } th { background: #f5f5f6; font-weight: 600; }
table:has(tr > :nth-child(8)) :is(th, td) { padding: 3px 4px; font-size: 11px; line-height: 16px; }
tr, img { break-inside: avoid; } tr:not(:last-child):has(> th):not(:has(> td)), p:has(> strong:only-child):has(+ table) { break-after: avoid; }
img { display: block; max-width: 100%; height: auto; border-radius: 4px; } img[style*="text-align: center"] { margin-inline: auto; } img[style*="text-align: right"] { margin-inline-start: auto; }
sup, sub { line-height: 1; }
ins.tc-insert { color: #15803d; text-decoration: underline; } del.tc-delete { color: #b3261e; }
.embed { padding: 10px 12px; border: 1px solid #ccc; border-radius: 4px; color: #57534e; }
.contents { padding: 10px 14px 12px; border-radius: 8px; background: #f5f5f6; } .contents a { color: inherit; text-decoration: none; } .contents > p:first-child { margin-bottom: 4px; }
.contents > .entry { display: flex; align-items: flex-end; } .entry > span:first-child { min-width: 0; } .entry > .dots { flex: 1 0 12px; margin: 0 6px 7px; border-bottom: 1px dotted #a8a29e; } .entry > .page { min-width: 3ch; text-align: right; font-variant-numeric: tabular-nums; }
.notes { margin-top: 2em; padding-top: 0.6em; border-top: 1px solid rgb(28 25 23 / 0.2); font-size: 12px; line-height: 18px; }
${headingStylesCss('paper', styles)}`
