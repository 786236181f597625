// Markup for files, paper and other programs: live pieces are there as the text that they show at that moment.

/** `shownIn`: where the pieces stand on the screen. One that is not there keeps its place, by which the core names it. */
export function withSnippetTexts(markup: string, shownIn: ParentNode): string {
  if (!markup.includes('data-snippet-embed')) return markup
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  for (const place of body.querySelectorAll<HTMLElement>('[data-snippet-embed]')) {
    const id = place.dataset.snippetEmbed ?? ''
    const shown = id && shownIn.querySelector(`[data-snippet-view="${CSS.escape(id)}"] [data-snippet-text]`)
    if (!shown) continue
    const copy = shown.cloneNode(true) as HTMLElement
    // The frames of pieces inside it are no part of the text.
    for (const inner of copy.querySelectorAll('[data-snippet-embed]')) {
      const text = inner.querySelector('[data-snippet-text]')
      inner.replaceWith(...(text ? [...text.childNodes] : []))
    }
    place.replaceWith(...[...copy.childNodes].map((node) => body.ownerDocument.importNode(node, true)))
  }
  return body.innerHTML
}
