// The text as a web page for others: without the names of those who changed it, without comments, and with tracked changes only where the
// writer wants them read.
import { askToChoose } from '../lib/prompt/prompts.ts'

const TRACES = ['data-author', 'data-ts', 'data-color', 'data-comment-id']

const unwrap = (element: Element) => element.replaceWith(...element.childNodes)

/** `keepsChanges`: struck and inserted words stay to be seen; else the text is as it would be with all changes accepted. */
export function withoutTraces(html: string, keepsChanges: boolean): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const comment of body.querySelectorAll('[data-comment-id]')) unwrap(comment)
  if (!keepsChanges) {
    for (const struck of body.querySelectorAll('.tc-delete')) struck.remove()
    for (const added of body.querySelectorAll('.tc-insert')) unwrap(added)
  }
  for (const element of body.querySelectorAll(TRACES.map((name) => `[${name}]`).join())) {
    for (const name of TRACES) element.removeAttribute(name)
  }
  // In the editor they wait for a press; the page of a browser shows them.
  for (const picture of body.querySelectorAll<HTMLImageElement>('img[data-src^="http"]')) {
    picture.setAttribute('src', picture.dataset.src ?? '')
    picture.removeAttribute('data-src')
  }
  return body.innerHTML
}

/** Null when the user would rather not. */
export async function markupForOthers(html: string): Promise<string | null> {
  if (!/\btc-(?:insert|delete)\b/.test(html)) return withoutTraces(html, false)
  const choice = await askToChoose({
    title: 'What becomes of the tracked changes?',
    choices: [
      { value: 'accept', label: 'Leave them out: the page shows the text as it is now' },
      { value: 'keep', label: 'Show them, without names and dates' },
    ],
  })
  return choice && withoutTraces(html, choice === 'keep')
}
