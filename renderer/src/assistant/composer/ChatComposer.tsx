// The foot of the conversation: what is being written, what goes with it, and the button that sends.
import type { Editor, JSONContent } from '@tiptap/core'
import { lazy, Suspense, useEffect, useMemo, useRef, useState } from 'react'
import { cutText } from '../../../../shared/cutText.ts'
import { useLocalAiStatusStore } from '../../aiRuntime/index.ts'
import { CaptureFilingPanel } from '../../capture/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { FILES_OFFERED, filesOfEvent } from '../../lib/services/pastedFiles.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useCardFloor } from '../../lib/view/floatingCards.ts'
import { parseFocusCapture } from '../../workItems/index.ts'
import { endEarlyKeys } from '../overlay/earlyKeys.ts'
import type { AssistantContext } from '../panel/context.ts'
import { type ComposerDocument, mentionKey, type SendExtras, useChatStore } from '../store/chatStore.ts'
import { forgetMarked, useMarkedStore } from '../store/marked.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { AiRouteChooser } from './AiRouteChooser.tsx'
import { attachedLine } from './attachments.ts'
import styles from './composer.module.css'
import { launch, launcherActionOf } from './launch.ts'
import { MentionRefRow } from './MentionRefRow.tsx'
import { serializeComposer } from './serialize.ts'
import { useAttachments } from './useAttachments.ts'

const MentionComposer = lazy(() => import('./MentionComposer.tsx'))

const asDocument = (text: string): ComposerDocument => ({
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})
const textOf = (tree: ComposerDocument | null) => (tree ? serializeComposer(tree).text : '')

let answered = 0
/** Whoever opens the assistant wants to write. One that was open already at the start takes no keys from the desk. */
function focusWhenAsked(editor: Editor | null) {
  const { focusToken } = useAssistantPanelStore.getState()
  if (!editor || focusToken === answered) return
  answered = focusToken
  editor.commands.focus('end')
  // The command waits for the next frame, and the next letter may not.
  editor.view.focus()
}

function waitingText(staysHere: boolean, refused: boolean): string {
  if (!refused) {
    return staysHere
      ? 'Ombrix answers as soon as its model is on this device.'
      : 'Ombrix answers as soon as it has an AI key or a model on this device.'
  }
  const wanted = staysHere
    ? 'its model is on this device, or you choose another way below'
    : 'you have added an AI key or a model for this device'
  return `Nobody is there to answer yet. Your words stay here until ${wanted}.`
}

interface ChatComposerProps {
  context: AssistantContext
  /** Sends into the conversation that is shown. */
  onSend: (text: string, extras?: SendExtras) => void
}

export function ChatComposer({ context, onSend }: ChatComposerProps) {
  const key = useChatStore((state) => state.conversationKey())
  const sending = useChatStore((state) => state.sendingByThread[key] === true)
  const hasKey = useChatStore((state) => state.hasApiKey)
  const staysHere = useLocalAiStatusStore(({ status }) => status?.effectiveRoutes.assistant === 'local')
  const webSearch = useChatStore((state) => state.activeWebSearch())
  const mode = useChatStore((state) => state.activeMode())
  const mentions = useChatStore((state) => state.mentions)
  const resolution = useChatStore((state) => state.mentionResolution)
  const draft = useChatStore((state) => state.draftDocByThread[key] ?? null)
  const marked = useMarkedStore((state) => state.text)
  const focusToken = useAssistantPanelStore((state) => state.focusToken)
  const attachments = useAttachments()
  const [capture, setCapture] = useState<{ text: string; tree: ComposerDocument | null } | null>(null)
  const [refused, setRefused] = useState(false)
  const [dragging, setDragging] = useState(false)
  const editor = useRef<Editor | null>(null)
  const box = useRef<HTMLDivElement>(null)
  const picker = useRef<HTMLInputElement>(null)

  const own = useMemo(() => mentions.filter(({ conversationKey }) => conversationKey === key), [mentions, key])
  const taken = useMemo(() => new Set(own.map(mentionKey)), [own])
  const ready = attachments.tray.filter((one) => one.status === 'ready')
  const reading = attachments.tray.some(({ status }) => status === 'reading')
  const hasText = textOf(draft).trim() !== ''

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request counts once
  useEffect(() => focusWhenAsked(editor.current), [focusToken])
  useEffect(() => {
    if (hasKey !== false) setRefused(false)
  }, [hasKey])

  const { forgetRefused } = attachments
  const forget = useRef(forgetRefused)
  forget.current = forgetRefused
  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation
  useEffect(() => void forget.current(), [key])

  const take = attachments.add
  const takeLatest = useRef(take)
  takeLatest.current = take
  useEffect(() => {
    const element = box.current
    const onOffered = (event: Event) => {
      const files = filesOfEvent(event)
      if (!files?.length) return
      event.preventDefault()
      takeLatest.current(files.map(({ name, mimeType, bytes }) => new File([new Uint8Array(bytes)], name, { type: mimeType })))
    }
    element?.addEventListener(FILES_OFFERED, onOffered)
    return () => element?.removeEventListener(FILES_OFFERED, onOffered)
  }, [])

  const put = (tree: ComposerDocument | null) => useChatStore.getState().setThreadDraft(key, tree)
  // Another conversation, a text that came from elsewhere, or an empty field after sending.
  useEffect(() => {
    const at = editor.current
    if (at && textOf(at.getJSON() as ComposerDocument) !== textOf(draft))
      at.commands.setContent(draft as JSONContent | null, { emitUpdate: false })
  }, [draft])

  async function send() {
    const text = textOf(useChatStore.getState().draftDocByThread[key] ?? null).trim()
    if (reading || (!text && !ready.length) || useChatStore.getState().isSending(key)) return
    const found = parseFocusCapture(text)
    if (found.mode !== 'none') {
      // Cancelling puts back what was not sent.
      const kept = found.mode === 'inline' ? asDocument(`@focus ${found.captureText}`) : draft
      if (found.captureText) setCapture({ text: found.captureText, tree: kept })
      else dispatchEvent(new CustomEvent('zv:command-new-work-item'))
      put(null)
      if (found.mode === 'inline' && found.messageText) onSend(found.messageText)
      return
    }
    const action = ready.length || own.length ? null : launcherActionOf(text)
    if (action) {
      put(null)
      return launch(action)
    }
    // Without anybody to answer, the words stay where they are.
    if (hasKey === false && !(await useChatStore.getState().checkApiKey())) return setRefused(true)
    put(null)
    attachments.forgetRefused()
    if (!ready.length) return onSend(text)
    const images = ready.flatMap((one) => (one.kind === 'image' ? [one.image] : []))
    const files = ready.flatMap((one) => (one.kind === 'file' ? [one.attachment] : []))
    const line = attachedLine(ready.map(({ name }) => name))
    attachments.clear()
    onSend(text ? `${text}\n\n${line}` : line, { images, files })
  }

  const cancelCapture = () => {
    // What has been typed since is not replaced.
    if (capture && !hasText) put(capture.tree)
    setCapture(null)
  }

  const desk = context.serverTaskId
  useCardFloor()
  const deskTitle = useNodeStore((state) => state.nodes.find(({ id }) => id === desk)?.title)
  const hooks = {
    current: taken,
    conversationKey: key,
    onPick({ kind, id, title, icon, taskId }: { kind: string; id: string; title: string; icon: string; taskId: string | null }) {
      const mention = { kind, id, title, icon, taskId, conversationKey: key }
      return !useChatStore.getState().addMentionRef(mention).rejectedForCap
    },
  }
  return (
    <div className={styles.foot} data-card-floor>
      {capture && (
        <ModalDialog label="File it" className={styles.capture} onClose={cancelCapture}>
          <CaptureFilingPanel
            text={capture.text}
            notes=""
            deskCtx={desk ? { id: desk, title: deskTitle || 'this desk' } : null}
            source={null}
            cancelLabel="Cancel"
            onFiled={(label) => {
              setCapture(null)
              showNotice({ text: label, icon: 'check_circle' }, 6000)
            }}
            onCancel={cancelCapture}
          />
        </ModalDialog>
      )}
      {hasKey === false && (
        <div className={join(styles.noKey, refused && styles.insists)} role={refused ? 'alert' : 'status'} data-testid="assistant-no-key">
          <SymbolIcon name={staysHere ? 'computer' : 'key'} size={16} />
          <p>{waitingText(staysHere, refused)}</p>
          <Button small tone="soft" onClick={() => openSettings('ai')}>
            Open settings
          </Button>
        </div>
      )}
      {/* Above the field: below, it would push the field away from under the pointer that goes there. */}
      {marked && (
        <ul className={styles.refs} aria-label="Marked on the screen">
          <li data-tip="You have marked this. It goes with your next question.">
            <SymbolIcon name="format_quote" size={13} />
            <span className={styles.name}>{cutText(marked.replace(/\s+/g, ' '), 60)}</span>
            <IconButton small icon="close" iconSize={12} label="Ask without what is marked" onClick={forgetMarked} />
          </li>
        </ul>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: files are dropped here; the button beside does the same */}
      <div
        ref={box}
        data-assistant-field
        className={join(styles.composer, dragging && styles.dragging)}
        onDragOver={(event) => {
          if (!event.dataTransfer.types.includes('Files')) return
          event.preventDefault()
          setDragging(true)
        }}
        onDragLeave={() => setDragging(false)}
        onDrop={(event) => {
          setDragging(false)
          if (event.defaultPrevented || !event.dataTransfer.files.length) return
          event.preventDefault()
          take([...event.dataTransfer.files])
        }}
      >
        {attachments.tray.length > 0 && (
          <ul className={styles.tray} aria-label="Attached files">
            {attachments.tray.map((one) => (
              <li key={one.id} data-status={one.status} data-tip={one.status === 'error' ? one.error : one.name}>
                {one.status === 'ready' && one.kind === 'image' ? (
                  <img src={one.thumb} alt="" />
                ) : (
                  <SymbolIcon name={one.status === 'error' ? 'error' : one.kind === 'image' ? 'image' : 'description'} size={16} />
                )}
                <span className={one.status === 'error' ? styles.refusal : styles.name}>
                  {one.status === 'error' ? one.error : one.status === 'reading' ? `Reading ${one.name}…` : one.name}
                </span>
                <IconButton small icon="close" iconSize={12} label={`Remove ${one.name}`} onClick={() => attachments.remove(one.id)} />
              </li>
            ))}
          </ul>
        )}
        <Suspense fallback={<p className={styles.waiting}>{context.placeholder}</p>}>
          <MentionComposer
            placeholder={context.placeholder}
            initial={draft}
            hooks={hooks}
            onTextChange={(text, tree) => useChatStore.getState().setThreadDraft(key, text ? tree : null)}
            onSubmit={() => void send()}
            onReady={(ready) => {
              editor.current = ready
              // What was typed while it loaded.
              const typed = useChatStore.getState().draftDocByThread[key] ?? null
              if (ready && textOf(ready.getJSON() as ComposerDocument) !== textOf(typed))
                ready.commands.setContent(typed as JSONContent | null, { emitUpdate: false })
              focusWhenAsked(ready)
              if (ready) endEarlyKeys()
            }}
            onFiles={take}
          />
        </Suspense>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard in the text */}
        <div className={styles.tools} onMouseDown={keepFocus}>
          <IconButton
            icon="alternate_email"
            label="Mention something"
            iconSize={17}
            small
            onClick={() => {
              const at = editor.current
              const before = at?.state.selection.$from.nodeBefore
              const needsSpace = before && !/\s$/.test(before.text ?? '')
              at?.chain()
                .focus()
                .insertContent(`${needsSpace ? ' ' : ''}@`)
                .run()
            }}
          />
          <IconButton icon="attach_file" label="Attach files" iconSize={17} small onClick={() => picker.current?.click()} />
          <IconButton
            icon="public"
            label={webSearch ? 'Web search is on: words of your question go to a search engine' : 'Search the web too'}
            iconSize={17}
            small
            on={webSearch}
            onClick={() => useChatStore.getState().setWebSearch(!webSearch)}
          />
          <IconButton
            icon="explore"
            label={mode === 'discovery' ? 'Discovery: Ombrix asks before it proposes' : 'Discovery: think it through with questions first'}
            iconSize={17}
            small
            on={mode === 'discovery'}
            onClick={() => useChatStore.getState().setMode(mode === 'discovery' ? 'chat' : 'discovery')}
          />
          <AiRouteChooser />
          <input
            ref={picker}
            type="file"
            multiple
            hidden
            aria-label="Files to attach"
            onChange={(event) => {
              take([...(event.target.files ?? [])])
              event.target.value = ''
            }}
          />
          {sending ? (
            <button
              type="button"
              className={styles.send}
              aria-label="Stop"
              data-tip="Stop"
              onClick={() => useChatStore.getState().cancelSend(key)}
            >
              <SymbolIcon name="stop" size={18} filled />
            </button>
          ) : (
            <button
              type="button"
              className={styles.send}
              aria-label="Send"
              data-tip="Send (Enter)"
              disabled={reading || !(hasText || ready.length)}
              onClick={() => void send()}
            >
              <SymbolIcon name="arrow_upward" size={18} weight={600} />
            </button>
          )}
        </div>
      </div>
      {webSearch && (
        <p className={styles.hint} data-testid="assistant-web-on">
          <SymbolIcon name="public" size={14} /> Words of your questions are sent to DuckDuckGo.
        </p>
      )}
      <MentionRefRow refs={own} resolution={resolution} onRemove={(ref) => useChatStore.getState().removeMentionRef(key, ref)} />
    </div>
  )
}
