// Where the assistant takes the user, and the drafts that it prepares there. Nothing is ever sent from here.
import type { NavigateTarget } from '../../../../shared/assistant/proposals.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { assistantHands } from '../../lib/services/assistantHands.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { besideBatch, recordUndo } from '../../lib/undo/undo.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { hostOf } from './hostOf.ts'
import { addWidget } from './onDesk.ts'
import { done, type Handlers, refused, resolveRef } from './types.ts'

const PANEL_WAIT = 8000
const PANEL_STEP = 120

type Go = (id: string | undefined) => void
const view = () => useViewStore.getState()
const TARGETS: Record<NavigateTarget, Go> = {
  home: () => view().goHome(),
  rooms: () => view().goRooms(),
  desks: (id) => view().goDesks(id),
  shared: () => view().goShared(),
  documents: (id) => (id ? view().goDocument(id) : view().goDocuments()),
  files: () => view().goFiles(),
  mail: () => view().goMail(),
  messages: () => view().goMessages(),
  inbox: () => view().goInbox(),
  calendar: () => view().goCalendar(),
  meetings: () => view().goMeetings(),
  forms: () => view().goForms(),
  vault: () => view().goVault(),
  search: () => view().goSearch(),
  reports: () => view().goReports(),
  insights: () => view().goInsights(),
  org: () => view().goOrg(),
  peoplemap: () => view().goPeopleMap(),
  knowledge: (id) => view().goKnowledge(id),
  apps: () => view().goApps(),
  sign: () => view().goSign(),
  projects: () => view().goProjects(),
  flows: () => view().goFlows(),
  marketplace: () => view().goMarketplace(),
  design: () => view().goDesign(),
  task(id) {
    if (!id) return
    useNodeStore.getState().setActive(id)
    view().goTask(id)
  },
  document: (id) => id && view().goDocument(id),
  product: (id) => id && view().goProduct(id),
}
const NEEDS_ID: Partial<Record<NavigateTarget, string>> = {
  task: 'No desk/task specified to open.',
  document: 'No document specified to open.',
  product: 'No product specified to open.',
}

/** Waits until the panel has a page that can be driven. */
async function panelReady(): Promise<boolean> {
  for (let waited = 0; waited < PANEL_WAIT; waited += PANEL_STEP) {
    if (useWebPanel.getState().wcId !== null) return true
    await new Promise((again) => setTimeout(again, PANEL_STEP))
  }
  return false
}

const MAIL: Record<
  string,
  { run: (uid: number, mailbox: string) => Promise<unknown>; failed: string; said: (what: string, where: string) => string }
> = {
  'mark-read': { run: (uid) => api.mail.markSeen(uid), failed: 'Could not mark it read.', said: (what) => `Marked ${what} as read` },
  archive: { run: (uid) => api.mail.archive(uid), failed: 'Could not archive it.', said: (what) => `Archived ${what}` },
  move: {
    run: (uid, mailbox) => api.mail.move(uid, mailbox),
    failed: 'Could not move it.',
    said: (what, where) => `Moved ${what} to ${where}`,
  },
  trash: { run: (uid) => api.mail.trash(uid), failed: 'Could not move it to Trash.', said: (what) => `Moved ${what} to Trash` },
  spam: { run: (uid) => api.mail.spam(uid), failed: 'Could not mark it as spam.', said: (what) => `Marked ${what} as spam` },
}

export const placeHandlers: Handlers<'open-url' | 'agent-browse' | 'compose-mail' | 'post-chat' | 'mail-action' | 'navigate-to'> = {
  async 'open-url'({ url, title = '' }, { activeTaskId }) {
    const address = url.trim()
    if (!/^https?:\/\//i.test(address)) {
      const got = address ? `"${address.slice(0, 60)}"` : 'nothing'
      return refused(
        `Skipped — "Open link" needs a web address starting http:// or https://, but got ${got}. If you meant a page inside Ombrix, ask for a page or a document instead.`,
      )
    }
    if (activeTaskId) {
      await addWidget(activeTaskId, { kind: 'webview', title, content: address }, { width: 360, height: 280 })
      return done(`Opened ${hostOf(address)}`)
    }
    useWebPanel.getState().openWeb(address)
    return done(`Opened ${hostOf(address)} in the browser panel`)
  },

  async 'agent-browse'({ task, url }) {
    const { browse } = assistantHands()
    if (!browse) return refused('The browser is still starting. Try again in a moment.')
    const panel = useWebPanel.getState()
    if (!url && !panel.open) return refused('Open a page in the browser first — Ombrix drives the page you can see')
    if (url) panel.openWeb(url)
    if (!(await besideBatch(panelReady))) return refused('The browser did not open')
    if (!(await browse(task))) return refused('Could not start the run')
    return done('Ombrix is browsing — watch and stop it in the panel')
  },

  async 'compose-mail'({ to = [], subject, body }) {
    const { composeMail, hasMailbox } = assistantHands()
    if (!composeMail || (await hasMailbox?.()) === false) return refused('Connect a mailbox in Mail first — then I can pre-fill drafts.')
    if (!(await composeMail({ to, subject, body }))) return refused('You are writing another mail. Send or discard it first.')
    return done('Opened a pre-filled draft — review and send it yourself')
  },

  async 'post-chat'({ conversationId, body, conversationLabel }) {
    if (!assistantHands().draftMessage?.(conversationId, body))
      return refused('That conversation is not in your chat list (sign in and open Chat once, then retry).')
    const where = conversationLabel ? `"${conversationLabel}"` : 'the conversation'
    return done(`Drafted a message in ${where} — press send yourself`)
  },

  async 'mail-action'({ op, uid, subject, mailbox = '' }) {
    if ((await assistantHands().hasMailbox?.()) === false) return refused('Connect a mailbox in Mail first.')
    const action = Object.hasOwn(MAIL, op) ? MAIL[op] : undefined
    if (!action) return refused('Unknown mail operation.')
    if (op === 'move' && !mailbox) return refused('No destination mailbox was given.')
    const answer = await besideBatch(() => action.run(uid, mailbox))
    const { ok = true, error } = (isObject(answer) ? answer : {}) as { ok?: unknown; error?: unknown }
    if (!ok) return refused(typeof error === 'string' && error ? error : action.failed)
    const refresh = () => assistantHands().refreshMail?.()
    await refresh()
    const said = action.said(subject ? `"${subject}"` : `message ${uid}`, mailbox)
    if (op === 'mark-read') return done(said)
    // A message that comes back has another number.
    let now = uid
    recordUndo({
      label: said,
      async undo() {
        const back = await api.mail.bringBack(now)
        if (!back.ok) throw new Error(back.error)
        now = back.uid
        await refresh()
      },
      async redo() {
        await action.run(now, mailbox)
        await refresh()
      },
    })
    return done(said)
  },

  async 'navigate-to'({ target, targetId, label }, context) {
    const id = targetId ? (resolveRef(targetId, context) ?? undefined) : undefined
    const missing = NEEDS_ID[target]
    if (missing && !id) return refused(missing)
    if (!Object.hasOwn(TARGETS, target)) return refused('Unknown place to open.')
    TARGETS[target](id)
    if (!hasScreen(view().view.kind)) {
      view().back()
      return refused(`${label} could not be opened.`)
    }
    return done(`Opened ${label}`)
  },
}
