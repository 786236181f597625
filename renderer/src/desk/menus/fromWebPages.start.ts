// What is chosen in the menu of a web page and only the window can do: put something on a desk, or hand it to the assistant.
import type { WebMenuCommand } from '../../../../bridge/families/webMenu.ts'
import { resolveTextAction } from '../../../../shared/aiTextActions.ts'
import { cutText } from '../../../../shared/cutText.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { titleFromUrl } from '../../../../shared/titles.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { storePictureSource } from '../../lib/pastePayload/storePictures.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { putOnDesk, tellPutOnDesk } from '../../lib/services/putOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { askForDesk, type Destination } from './addToDesk/deskQuestion.ts'

type AddToDesk = Extract<WebMenuCommand, { command: 'add-to-desk' }>
/** A longer text is read, not glanced at. */
const LONGEST_STICKY = 280
const LONGEST_TITLE = 80

/** Null when the user has thought better of it. */
async function destinationOf({ desk, pageTitle }: AddToDesk, { kind, noun }: PageWidget): Promise<Destination | null> {
  if (desk !== 'new' && desk !== 'choose') return { deskId: desk }
  return askForDesk({ noun, kind, suggestedTitle: cutText(pageTitle.trim(), LONGEST_TITLE), isNew: desk === 'new' })
}

async function deskAt(destination: Destination): Promise<string> {
  if ('deskId' in destination) return destination.deskId
  const title = destination.newDeskTitle || 'New desk'
  return (await useNodeStore.getState().create({ kind: 'task', title, parentId: null })).id
}

interface PageWidget {
  kind: string
  title: string
  content: string
  /** What it is called in the notice and in the history. */
  noun: string
}

/** Addresses come from a page that is not ours: only plain web addresses become content, and pictures inside the page are stored. */
async function pageTargetToWidget({ target, text = '', url = '', pageUrl, pageTitle }: AddToDesk): Promise<PageWidget | null> {
  const page = toHttpUrl(pageUrl)?.href
  const pageName = pageTitle.trim() || titleFromUrl(pageUrl) || ''
  if (target === 'selection') {
    const words = text.trim()
    if (!words) return null
    if (words.length <= LONGEST_STICKY && !/\n\s*\n/.test(words)) return { kind: 'sticky', title: '', content: words, noun: target }
    const source = page ? `\n\nFrom [${pageName.replace(/[[\]]/g, '')}](${page})` : ''
    return { kind: 'note', title: pageName, content: words + source, noun: target }
  }
  if (target === 'image' && /^data:image\//i.test(url)) {
    const stored = await storePictureSource(url)
    return stored ? { kind: 'image', title: pageName, content: stored, noun: target } : null
  }
  const address = /^https?:/i.test(url) ? toHttpUrl(url)?.href : undefined
  // Many videos have no address of their own: then the page that shows them comes along.
  if (!address) return target === 'video' && page ? { kind: 'webview', title: pageName, content: page, noun: target } : null
  const title = target === 'page' ? pageName : (titleFromUrl(address) ?? '')
  return { kind: target === 'image' || target === 'video' ? target : 'webview', title, content: address, noun: target }
}

async function addToDesk(command: AddToDesk) {
  const spec = await pageTargetToWidget(command)
  if (!spec) return showNotice({ text: 'There was nothing there to add to a desk.', icon: 'info' }, 6000)
  const destination = await destinationOf(command, spec)
  if (!destination) return
  const { noun, ...content } = spec
  const { beginBatch, endBatch } = useUndoStore.getState()
  let added: Widget | null = null
  // With a new desk it is one step too: what Undo leaves must not be an empty desk.
  beginBatch()
  try {
    const taskId = await deskAt(destination)
    added = await putOnDesk(taskId, { ...content, color: content.kind === 'sticky' ? '#fef08a' : null })
  } finally {
    endBatch(`Add ${noun} to a desk`)
  }
  if (added && openDeskId() !== added.taskId) tellPutOnDesk(added, `Added ${noun} to`, 'check_circle')
}

async function carryOut(command: WebMenuCommand) {
  if (command.command === 'add-to-desk') return addToDesk(command)
  const services = assistant()
  if (!services) return showNotice({ text: 'The assistant is not available at the moment.', icon: 'info' }, 6000)
  const { text, pageUrl, pageTitle } = command
  if (command.command === 'ask-assist') return services.ask({ text, page: { title: pageTitle, address: pageUrl } })
  const action = resolveTextAction(command.ai)
  const add = (result: string) =>
    carryOut({ command: 'add-to-desk', target: 'selection', desk: 'choose', text: result, pageUrl, pageTitle })
  if (action) await services.transform({ ...action, text, addToDesk: (result) => add(result).catch(tellFailure) })
}

function tellFailure(error: unknown) {
  console.error('[web-menu] a command failed', error)
  const reason = (error instanceof Error && error.message) || 'please try again'
  showNotice({ text: `Could not add that to the desk: ${reason}`, icon: 'warning' }, 8000)
}

export const answerWebPageMenus = () =>
  api.webMenu.onCommand((command) => {
    carryOut(command).catch(tellFailure)
  })
