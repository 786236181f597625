// Formatted words from AI. Pictures stay out: their addresses could carry what it has read to somebody else.
import { useMemo } from 'react'
import { sanitizeHtml } from '../../lib/services/sanitizeHtml.ts'
import styles from './ai.module.css'

/** Some models answer with Markdown, whatever they are asked for. */
export const isMarkup = (text: string): boolean => /<\/?[a-z][^>]*>|&(?:#\d+|[a-z]+);/i.test(text)

export function cleanAiMarkup(html: string): string {
  const { body } = new DOMParser().parseFromString(sanitizeHtml(html), 'text/html')
  for (const picture of body.querySelectorAll('img, picture, svg, video, audio')) picture.remove()
  return body.innerHTML
}

export function AiMarkup({ html }: { html: string }) {
  const markup = useMemo(() => cleanAiMarkup(html), [html])
  if (!isMarkup(html)) return <div style={{ whiteSpace: 'pre-wrap' }}>{html}</div>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned above
  return <div className={styles.markup} dangerouslySetInnerHTML={{ __html: markup }} />
}
