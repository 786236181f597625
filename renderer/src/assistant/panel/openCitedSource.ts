// Goes to what an answer cites.

import { api } from '../../lib/api/index.ts'
import { openMention } from '../../lib/mentions/openMention.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { revealInDocument } from '../../lib/services/openText.ts'
import { openDeskOrTask } from '../../lib/services/searchHits.ts'
import { showDesk } from '../../lib/services/showDesk.ts'
import { peekAt } from '../../lib/services/sourcePeek.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { SourceTarget } from '../answer/sources.ts'
import { useChatStore } from '../store/chatStore.ts'

/** Only appointments of these weeks are cited, but an answer may be read much later. */
const YEAR_MS = 366 * 24 * 60 * 60 * 1000

/** `passage`: what the answer rests on, to be shown where it stands; `claim`: what it says of it. */
export async function openCitedSource(target: SourceTarget, passage = '', claim = ''): Promise<void> {
  try {
    await open(target, passage, claim)
  } catch (error) {
    console.error('[assistant] a source could not be opened', error)
    showNotice({ text: 'This could not be opened. Please try again.', icon: 'error' }, 8000)
  }
}

const tellGone = () => showNotice({ text: 'This is no longer there.', icon: 'info' }, 6000)

async function open(target: SourceTarget, passage: string, claim: string): Promise<void> {
  const view = useViewStore.getState()
  switch (target.kind) {
    case 'document':
      view.goDocument(target.id)
      return revealInDocument(target.id, passage, claim)
    case 'knowledge':
      return (await api.knowledge.get(target.id)) ? view.goKnowledge(target.id) : tellGone()
    case 'email':
      return view.goMail(String(target.uid))
    case 'url':
      return useWebPanel.getState().openWeb(target.url)
    case 'desk':
      return openDeskOrTask(target.id)
    case 'widget': {
      const widget = await api.widgets.get(target.id)
      if (!widget) return tellGone()
      await showDesk(widget.taskId)
      const { setSelection, focusOn } = useWidgetStore.getState()
      setSelection([widget.id])
      return focusOn(widget.id)
    }
    case 'table':
      return openMention({ kind: 'document', id: target.id, taskId: null })
    case 'file':
      return view.goFiles({ entryId: target.id })
    case 'chat':
      return useChatStore.getState().openConversation(target.id)
    case 'appointment': {
      const range = [Date.now() - YEAR_MS, Date.now() + YEAR_MS] as const
      const lists = await Promise.all([api.timeBlocks.list(...range), api.externalCalendars.listEvents(...range)])
      const day = lists.flat().find(({ id }) => id === target.id)?.startMs
      return day === undefined ? tellGone() : view.go({ kind: 'calendar', day })
    }
    case 'meeting':
      view.goMeetings()
      dispatchEvent(new CustomEvent('zv:open-meeting', { detail: { id: target.id } }))
  }
}

/** Looks at it in place where that is possible; from there a button leads to where it lives. */
export function showCitedSource(target: SourceTarget, label: string, passage = '', claim = ''): void {
  if (target.kind === 'widget') peekAt({ kind: 'widget', widgetId: target.id }, label || null)
  else if (target.kind === 'table') peekAt({ kind: 'table', tableId: target.id }, label || null)
  else if (target.kind === 'email') peekAt(target, label || null)
  else void openCitedSource(target, passage, claim)
}
