// What is chosen in the menu of a web page and only the window can do: put something on a desk, or hand it to the assistant.
import type { WebMenuCommand } from '../../../../bridge/families/webMenu.ts'
import { resolveTextAction } from '../../../../shared/aiTextActions.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { storePictureSource } from '../../lib/pastePayload/storePictures.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { putOnDesk, tellPutOnDesk } from '../../lib/services/putOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'

type AddToDesk = Extract<WebMenuCommand, { command: 'add-to-desk' }>
const MOST_DESKS = 50

async function deskFor({ desk, pageTitle }: AddToDesk): Promise<string | null> {
  const { nodes, create } = useNodeStore.getState()
  if (desk === 'new') return (await create({ kind: 'task', title: pageTitle.trim() || 'New desk', parentId: null })).id
  if (desk !== 'choose') return desk
  const desks = nodes.filter(({ kind, archived }) => kind === 'task' && !archived).sort((a, b) => b.updatedAt - a.updatedAt)
  const choices = desks.slice(0, MOST_DESKS).map(({ id, title }) => ({ value: id, label: title.trim() || 'Untitled desk' }))
  return askToChoose({ title: 'Add to which desk?', choices })
}

/** Addresses come from a page that is not ours: only plain web addresses become content, and pictures inside the page are stored. */
async function contentOf({ target, text = '', url = '', pageUrl }: AddToDesk) {
  if (target === 'selection') {
    const source = toHttpUrl(pageUrl)?.href
    return text.trim() ? { kind: 'sticky', content: source ? `${text.trim()}\n\n${source}` : text.trim() } : null
  }
  if (target === 'image' && /^data:image\//i.test(url)) {
    const stored = await storePictureSource(url)
    return stored && { kind: 'image', content: stored }
  }
  const address = /^https?:/i.test(url) ? toHttpUrl(url)?.href : undefined
  const kind = target === 'image' || target === 'video' ? target : 'webview'
  return address ? { kind, content: address } : null
}

async function addToDesk(command: AddToDesk) {
  const content = await contentOf(command)
  if (!content) return showNotice({ text: 'This cannot be added to a desk.', icon: 'info' }, 6000)
  const taskId = await deskFor(command)
  if (!taskId) return
  const { kind } = content
  const title = command.target === 'page' ? command.pageTitle.trim() : ''
  const widget = await putOnDesk(taskId, { ...content, title, color: kind === 'sticky' ? '#fef08a' : null })
  if (openDeskId() !== taskId) tellPutOnDesk(widget, 'Added to', 'check_circle')
}

async function carryOut(command: WebMenuCommand) {
  if (command.command === 'add-to-desk') return addToDesk(command)
  const services = assistant()
  if (!services) return showNotice({ text: 'The assistant is not available at the moment.', icon: 'info' }, 6000)
  if (command.command === 'ask-assist') return services.ask({ text: command.text })
  const action = resolveTextAction(command.ai)
  if (action) await services.transform({ ...action, text: command.text })
}

export const answerWebPageMenus = () =>
  api.webMenu.onCommand((command) => {
    carryOut(command).catch((error) => {
      console.error('[web-menu] a command failed', error)
      showNotice({ text: 'This could not be added. Please try again.', icon: 'warning' }, 8000)
    })
  })
