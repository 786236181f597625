/**
 * Types the part of html-to-text that plainText.ts needs: convert calls a formatter for an element
 * its selector matches, and the formatter writes to the builder and passes the children to walk.
 */
declare module 'html-to-text' {
  export interface Element {
    /** Words have none. */
    name?: string
    children?: Element[]
    /**
     * Can be a node of words, so a search for the neighbouring cell steps over nodes without a
     * name.
     */
    prev?: Element | null
  }
  interface Builder {
    openBlock(options: { leadingLineBreaks: number }): void
    closeBlock(options: { trailingLineBreaks: number }): void
    addLiteral(text: string): void
  }
  export type Formatter = (element: Element, walk: (children: Element[] | undefined, builder: Builder) => void, builder: Builder) => void
  export function convert(
    html: string,
    options?: {
      wordwrap?: number | false
      limits?: { maxDepth?: number }
      formatters?: Record<string, Formatter>
      selectors?: { selector: string; options?: object; format?: string }[]
    },
  ): string
}
