declare module 'html-to-text' {
  export function convert(
    html: string,
    options?: { wordwrap?: number | false; selectors?: { selector: string; options?: object; format?: string }[] },
  ): string
}
