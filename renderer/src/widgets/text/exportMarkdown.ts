// A Markdown note as a file of its own.
import { api } from '../../lib/api/index.ts'

interface Exported {
  title: string
  markdown: string
  markup: string
}

export function exportName({ title, markdown }: Pick<Exported, 'title' | 'markdown'>): string {
  const [line = ''] = (title.trim() || markdown.trim() || 'note').split('\n')
  return (
    line
      .replace(/^#+\s*/, '')
      .slice(0, 60)
      .trim() || 'note'
  )
}

const STYLE = `
body { max-width: 44rem; margin: 3rem auto; padding: 0 1.5rem; color: #1c1917; font: 15px/25px system-ui, sans-serif; }
h1, h2, h3, h4 { line-height: 1.3; } img { max-width: 100%; } a { color: #5b21b6; }
table { width: 100%; border-collapse: collapse; } th, td { padding: 6px 10px; border: 1px solid #ddd; text-align: left; vertical-align: top; }
th { background: #f5f5f6; } pre { padding: 12px; overflow: auto; border-radius: 6px; background: #f5f5f6; }
blockquote { margin-left: 0; padding-left: 1rem; border-left: 3px solid #ddd; color: #57534e; }
ul[data-type="taskList"] { padding: 0; list-style: none; } ul[data-type="taskList"] li { display: flex; gap: 0.6em; }
ul[data-type="taskList"] p { margin: 0; }`

/** Stored pictures go into the page itself: their address means nothing outside this application. */
async function withPictures(page: Document) {
  for (const picture of page.querySelectorAll('img')) {
    const id = /^zv-file:\/\/([\w-]+)/.exec(picture.dataset.src ?? '')?.[1]
    const file = id ? await api.files.read(id).catch(() => null) : null
    if (!file) continue
    const reader = new FileReader()
    const address = new Promise<string>((done) => {
      reader.onload = () => done(String(reader.result))
      reader.onerror = () => done('')
    })
    reader.readAsDataURL(new Blob([new Uint8Array(file.buffer)], { type: file.mimeType ?? 'image/png' }))
    picture.removeAttribute('data-src')
    picture.setAttribute('src', await address)
  }
}

export async function exportPage({ name, markup }: { name: string; markup: string }): Promise<string> {
  const page = new DOMParser().parseFromString(markup, 'text/html')
  page.title = name
  const meta = page.createElement('meta')
  meta.setAttribute('charset', 'utf-8')
  const style = page.createElement('style')
  style.textContent = STYLE
  page.head.prepend(meta)
  page.head.append(style)
  await withPictures(page)
  return `<!doctype html>\n${page.documentElement.outerHTML}`
}

/** What to tell the user. */
export async function exportMarkdownWidget(format: 'html' | 'pdf', exported: Exported): Promise<string> {
  const name = exportName(exported)
  try {
    const html = await exportPage({ name, markup: exported.markup })
    const answer: unknown = await api.exportDoc[format]({ html, suggestedName: name })
    const path = typeof answer === 'string' ? answer : ((answer as { path?: string | null } | null)?.path ?? null)
    return path ? `Saved ${path.split(/[\\/]/).at(-1)}` : 'Export cancelled'
  } catch {
    return 'Export failed'
  }
}
