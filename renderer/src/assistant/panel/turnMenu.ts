// The menu of a message, or of words marked in it.
import { MENU, shortcutOf } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { joinMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { tell } from '../../lib/prompt/prompts.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { useOpenTextStore } from '../../lib/services/openText.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { addWidget } from '../apply/onDesk.ts'
import { useChatStore } from '../store/chatStore.ts'

const STICKY_COLOUR = '#fef08a'
const NOTE_SIZE = { width: 280, height: 200 }

export async function saveChatSelection(kind: 'sticky' | 'note', text: string): Promise<void> {
  const deskId = useNodeStore.getState().activeTaskId
  if (!deskId) return tell({ title: 'Open a desk first', body: 'The note is saved on the desk that is open.' })
  if (!text.trim()) return
  const isSticky = kind === 'sticky'
  const look = isSticky ? { color: STICKY_COLOUR } : { title: 'From assistant' }
  await addWidget(deskId, { kind, content: text.trim(), ...look }, NOTE_SIZE)
  getSelection()?.removeAllRanges()
}

function addToFocus(captureText: string) {
  const { activeConversationId: sourceRef } = useChatStore.getState()
  const source = sourceRef ? { sourceType: 'chat', sourceRef } : undefined
  dispatchEvent(new CustomEvent('zv:command-new-work-item', { detail: { captureText, source } }))
}
const copy = (text: string) => navigator.clipboard.writeText(text)

interface Turn {
  role: 'user' | 'assistant'
  content: string
  /** Absent where there is nothing to ask again. */
  retry?: { busy: boolean; run: () => void }
}

function itemsOfSelection(text: string): MenuAction[][] {
  const needsDesk = !useNodeStore.getState().activeTaskId && { disabled: true, hint: 'Open a desk first' }
  return [
    [
      { label: MENU.addToFocus.label, icon: 'notifications', onClick: () => addToFocus(text) },
      { label: 'Save as sticky', icon: 'sticky_note_2', onClick: () => saveChatSelection('sticky', text), ...needsDesk },
      { label: 'Save as note', icon: 'description', onClick: () => saveChatSelection('note', text), ...needsDesk },
    ],
    [{ ...MENU.copy, shortcut: shortcutOf('copy', api.platform), onClick: () => copy(text) }],
    [{ ...MENU.askAssistAboutThis, onClick: () => assistant()?.ask({ text }) }],
  ]
}

function itemsOfTurn({ role, content, retry }: Turn): MenuAction[][] {
  const insert = useOpenTextStore.getState().open?.insert
  const copying = [{ ...MENU.copy, onClick: () => copy(content) }]
  if (role === 'user') return [copying]
  const waits = retry?.busy && { disabled: true, hint: 'Wait for the current answer to finish' }
  return [
    [
      { label: MENU.addToFocus.label, icon: 'notifications', onClick: () => addToFocus(content) },
      ...(retry ? [{ label: 'Ask again', icon: 'refresh', onClick: retry.run, ...waits }] : []),
      ...(insert ? [{ label: 'Insert into the document', icon: 'post_add', onClick: () => insert(content) }] : []),
    ],
    copying,
  ]
}

export function openTurnMenu(event: { clientX: number; clientY: number; preventDefault(): void }, turn: Turn) {
  const marked = getSelection()?.toString() ?? ''
  if (!marked.trim() && !turn.content.trim()) return
  event.preventDefault()
  openMenu(event, joinMenuGroups(marked.trim() ? itemsOfSelection(marked) : itemsOfTurn(turn)), { testid: 'chat-menu', label: 'Message' })
}
