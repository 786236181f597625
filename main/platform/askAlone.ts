// A question before the application has a window, such as "the workspace cannot be opened". Its page is plain HTML whose
// buttons are links to the server, since nothing of the application may be counted on.
import type { Dialogs, Windows } from './contract.ts'
import type { PageServer } from './server.ts'

const path = '/-/question'
/** A browser that cannot write to its disk opens windows without a page, and nobody would ever see the question. */
const LONGEST_WAIT = 15_000
const plain = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`)

export async function askAlone(server: PageServer, windows: Windows, question: Parameters<Dialogs['ask']>[0]): Promise<number> {
  const { title, text, detail = '', mustRead, buttons, normal, cancel } = question
  const html = `<!doctype html><meta charset="utf-8"><title>${plain(title)}</title>
    <link rel="manifest" href="/.well-known/manifest.webmanifest">
    <style>
      :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
      body { max-width: 480px; margin: 18vh auto; padding: 0 24px }
      pre { white-space: pre-wrap; overflow-wrap: anywhere } h1 { font-size: 20px } p { margin: 8px 0 } .detail { opacity: .7 }
      nav { display: flex; gap: 8px; justify-content: flex-end; margin-top: 24px }
      a { padding: 7px 16px; border-radius: 8px; border: 1px solid #8886; color: inherit; text-decoration: none }
      a.normal { background: #7c3aed; border-color: #7c3aed; color: #fff }
    </style>
    <h1>${plain(title)}</h1><p>${plain(text)}</p><p class="detail">${plain(detail)}</p>
    ${mustRead === undefined ? '' : `<pre>${plain(mustRead)}</pre>`}
    <nav>${buttons.map((label, k) => `<a href="${path}/${k}" ${k === normal ? 'class="normal" autofocus' : ''}>${plain(label)}</a>`).join('')}</nav>`

  let answered: (button: number) => void = () => {}
  const answer = new Promise<number>((done) => {
    answered = done
  })
  let late: NodeJS.Timeout | undefined
  const unseen = new Promise<never>((_, fail) => {
    late = setTimeout(() => fail(new Error('The question could not be shown.')), LONGEST_WAIT)
  })
  server.route(path, (request, response) => {
    clearTimeout(late)
    const [, button] = /question\/(\d+)/.exec(request.url ?? '') ?? []
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(button ? '<!doctype html>' : html)
    if (button) answered(Number(button))
  })
  const opening = windows.open({
    size: { width: 640, height: 420 },
    smallest: { width: 320, height: 240 },
    title,
    background: '#f1f2f4',
    address: path,
  })
  const window = await Promise.race([opening, unseen])
  window.on('closed', () => answered(cancel))
  const button = await Promise.race([answer, unseen])
  await window.close()
  return button
}
