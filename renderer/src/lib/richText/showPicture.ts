import type { Editor } from '@tiptap/core'

/** A picture that finds no room on its page goes to the next, and nobody would see that it came. */
export function showPicture(editor: Editor, src: string): void {
  const picture = [...editor.view.dom.querySelectorAll('img')].findLast((one) => one.dataset.src === src)
  const show = () => setTimeout(() => picture?.isConnected && picture.scrollIntoView({ block: 'nearest' }), 100)
  if (!picture || picture.complete) show()
  else picture.addEventListener('load', show, { once: true })
}
