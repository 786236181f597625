// The look of some words: taken to give it to all the others, or cleared.
import { type ChainedCommands, type Editor, Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { fontName } from '../editorKit/index.ts'

export const clearFormatting = (chain: ChainedCommands): ChainedCommands =>
  chain
    .unsetAllMarks()
    .clearNodes()
    .command(({ editor, state, tr }) => {
      // Of the next letters, too.
      const { nonClearableMarks } = editor.extensionManager
      const look = state.storedMarks ?? tr.selection.$from.marks()
      if (tr.selection.empty) tr.setStoredMarks(look.filter(({ type }) => nonClearableMarks.includes(type.name)))
      return true
    })
export const clearFormattingKey = Extension.create({
  name: 'clearFormattingKey',
  addKeyboardShortcuts: () => ({ 'Mod-\\': ({ editor }) => clearFormatting(editor.chain()).run() }),
})

/** What holds for every one of the words; the rest is absent. */
export interface CapturedStyle {
  bold?: true
  italic?: true
  underline?: true
  strike?: true
  color?: string
  highlight?: string
  fontFamily?: string
  fontSize?: string
}
export interface StyleCapture {
  style: CapturedStyle
  from: number
  to: number
}

export function captureStyle({ state }: Pick<Editor, 'state'>): StyleCapture {
  const { from, to } = state.selection
  let common: CapturedStyle | undefined
  state.doc.nodesBetween(from, to, (node) => {
    if (!node.isText) return
    const own: Record<string, unknown> = {}
    for (const { type, attrs } of node.marks) {
      if (['bold', 'italic', 'underline', 'strike'].includes(type.name)) own[type.name] = true
      if (type.name === 'highlight' && attrs.color) own.highlight = attrs.color
      if (type.name === 'textStyle') for (const name of ['color', 'fontFamily', 'fontSize']) if (attrs[name]) own[name] = attrs[name]
    }
    common = Object.fromEntries(Object.entries(common ?? own).filter(([name, value]) => own[name] === value))
  })
  return { style: common ?? {}, from, to }
}

export function describeCapturedStyle({
  bold,
  italic,
  underline,
  strike,
  color,
  highlight,
  fontFamily,
  fontSize,
}: CapturedStyle): string[] {
  return [
    bold && 'Bold',
    italic && 'Italic',
    underline && 'Underline',
    strike && 'Strikethrough',
    color && `Text colour ${color}`,
    highlight && `Highlight ${highlight}`,
    fontFamily && `Font ${fontName(fontFamily)}`,
    fontSize && `Size ${fontSize.replace(/px$/, '')}`,
  ].filter((text) => typeof text === 'string')
}

/** One step to undo. What the captured words do not have stays as it is elsewhere. */
export function applyStyleEverywhere(editor: Editor, { style, from, to }: StyleCapture) {
  const chain = editor.chain().focus(undefined, { scrollIntoView: false }).selectAll()
  chain.command(({ tr }) => !!closeHistory(tr))
  for (const name of ['bold', 'italic', 'underline', 'strike'] as const) if (style[name]) chain.setMark(name)
  if (style.color) chain.setColor(style.color)
  if (style.highlight) chain.setHighlight({ color: style.highlight })
  if (style.fontFamily) chain.setFontFamily(style.fontFamily)
  if (style.fontSize) chain.setFontSize(style.fontSize)
  chain.setTextSelection({ from, to }).run()
}
