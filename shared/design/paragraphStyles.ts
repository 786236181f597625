// The named looks of text in a design. Until somebody changes one, they follow the width of the columns.
import { newId } from '../newId.ts'
import type { BrandKit } from '../records/document.ts'
import { storyFrames } from './flow/reflow.ts'
import {
  buildTypeScale,
  defaultParagraphStyles,
  deleteParagraphStyle,
  type ParagraphStyle,
  PLAIN_LOOK,
  plainStyle,
  resolveStyle,
  type StyleProps,
} from './flow/styles.ts'
import type { FlowStyle } from './flow/types.ts'
import { columnBoxes } from './grid.ts'
import type { DesignTextBlock } from './text.ts'
import type { DesignBody, StyleSheet } from './types.ts'

function scaleOf(design: DesignBody, kit?: BrandKit) {
  const frames = Object.keys(design.stories ?? {}).flatMap((id) => storyFrames(design, id).slice(0, 1))
  return buildTypeScale(PLAIN_LOOK, kit, frames[0]?.element.w ?? columnBoxes(design)[0]?.w)
}

export const styleSheetOf = (design: DesignBody, kit?: BrandKit): StyleSheet =>
  design.paragraphStyles ?? defaultParagraphStyles(scaleOf(design, kit), PLAIN_LOOK)

export const stylesOf = (design: DesignBody, kit?: BrandKit): ParagraphStyle[] =>
  styleSheetOf(design, kit).paragraph.map((style) => ({
    ...style,
    name: typeof style.name === 'string' && style.name ? style.name : style.id,
    props: (style.props ?? {}) as StyleProps,
  }))

/** With all that it takes over from its parents. */
export const shownStyle = (design: DesignBody, id: string, kit?: BrandKit): FlowStyle =>
  resolveStyle(styleSheetOf(design, kit), id, plainStyle(scaleOf(design, kit), PLAIN_LOOK))

export function changeStyle(
  design: DesignBody,
  id: string,
  change: { name?: string; basedOn?: string | undefined; props?: { readonly [Name in keyof StyleProps]?: StyleProps[Name] | undefined } },
  kit?: BrandKit,
): DesignBody {
  const sheet = styleSheetOf(design, kit)
  const { props, ...own } = change
  const paragraph = sheet.paragraph.map((style) => {
    if (style.id !== id) return style
    const merged = { ...(style.props as object | undefined), ...props }
    const next = { ...style, ...own, props: Object.fromEntries(Object.entries(merged).filter(([, value]) => value !== undefined)) }
    return Object.fromEntries(Object.entries(next).filter(([, value]) => value !== undefined)) as typeof style
  })
  return { ...design, paragraphStyles: { ...sheet, paragraph } }
}

export function addStyle(design: DesignBody, basedOn: string, kit?: BrandKit): { design: DesignBody; id: string } {
  const sheet = styleSheetOf(design, kit)
  const names = new Set(sheet.paragraph.map(({ name }) => name))
  let number = 1
  while (names.has(`Style ${number}`)) number++
  const made: ParagraphStyle = { id: newId(), name: `Style ${number}`, basedOn, props: {} }
  return { design: { ...design, paragraphStyles: { ...sheet, paragraph: [...sheet.paragraph, made] } }, id: made.id }
}

/** The named style that looks so. One is made where there is none. */
export function styleLike(design: DesignBody, basedOn: string, props: StyleProps, kit?: BrandKit): { design: DesignBody; id: string } {
  const wanted = JSON.stringify(props)
  const known = stylesOf(design, kit).find((style) => style.basedOn === basedOn && JSON.stringify(style.props) === wanted)
  if (known) return { design, id: known.id }
  const made = addStyle(design, basedOn, kit)
  return { ...made, design: changeStyle(made.design, made.id, { props }, kit) }
}

export const removeStyle = (design: DesignBody, id: string, kit?: BrandKit): DesignBody => ({
  ...design,
  paragraphStyles: deleteParagraphStyle(styleSheetOf(design, kit), id),
})

/** Of the kind of the block, or its own. */
export function styleIdOf(block: DesignTextBlock | undefined, { blockMap = {}, paragraph }: StyleSheet): string {
  if (!block) return 'body'
  const own = 'styleId' in block && paragraph.find(({ id }) => id === block.styleId)
  if (own) return own.id
  const key = block.kind === 'heading' ? `heading${block.level}` : block.kind
  const mapped = blockMap[key]
  return typeof mapped === 'string' ? mapped : key === 'paragraph' ? 'body' : key
}
