// Where messages are written: in a conversation, in the feed and on a desk.
import { type ClipboardEvent, type DragEvent, type KeyboardEvent, lazy, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { MessageAttachment } from '../../../../shared/service/messages.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { usePeopleCalls } from '../../lib/services/callPeople.ts'
import { FILES_OFFERED, filesOfEvent } from '../../lib/services/pastedFiles.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { memberName } from '../names.ts'
import { meetIn } from '../room/meet.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'
import styles from './composer.module.css'
import { type Attached, useAttach } from './useAttach.ts'
import { useMentions } from './useMentions.ts'

const EmojiPicker = lazy(() => import('../emoji/EmojiPicker.tsx'))
const GifPicker = lazy(() => import('../emoji/GifPicker.tsx'))

export interface MessageComposerProps {
  /** How often the conversation was chosen: each time whoever writes in no other field writes here. */
  chosen?: number
  conversationId: string
  /** False: it was not taken, and the words stay. */
  onSend(text: string, attachment: MessageAttachment | null): boolean
  onTyping?(): void
  compact?: boolean
  /** Compact while the composer itself is narrower than this. */
  compactBelow?: number
}

function AttachedChip({ attached, onRemove }: { attached: Attached; onRemove: () => void }) {
  const { kind, name, preview } = attached
  const icon = { voice: 'mic', video: 'movie' }[kind as string] ?? 'description'
  return (
    <p className={styles.attached}>
      {preview && kind === 'video' && <video src={preview} muted />}
      {preview && kind !== 'video' && <img src={preview} alt="" />}
      {!preview && <SymbolIcon name={icon} size={18} />}
      <span>{name}</span>
      <IconButton small icon="close" label="Remove attachment" onClick={onRemove} />
    </p>
  )
}

/** The words go on where the user left them, also after a restart. */
function useDraft(place: string) {
  const [text, setText] = useState(() => useMessagingStore.getState().drafts[place] ?? '')
  const change = (next: string) => {
    setText(next)
    useMessagingStore.getState().keepDraft(place, next)
  }
  return [text, change] as const
}

function useClarify(conversationId: string, text: string, setText: (text: string) => void) {
  const [earlier, setEarlier] = useState<string | null>(null)
  const [busy, setBusy] = useState(false)
  const newest = useRef(text)
  newest.current = text
  async function run(): Promise<void> {
    if (earlier !== null) {
      setText(earlier)
      return setEarlier(null)
    }
    const { token } = useMessagingStore.getState()
    const sent = text.trim()
    if (!token || busy || !sent) return
    setBusy(true)
    const clear = (await chatResult(token, 'clarifyDraft', { conversationId, text: sent }))?.text?.trim()
    setBusy(false)
    // What was typed meanwhile is worth more.
    if (!clear || clear === sent || newest.current !== text) return
    setText(clear)
    setEarlier(sent)
  }
  return { busy, isClarified: earlier !== null, run, forget: () => setEarlier(null) }
}

function useIsNarrow(below: number | undefined) {
  const frame = useRef<HTMLDivElement>(null)
  const [isNarrow, setNarrow] = useState(false)
  useLayoutEffect(() => {
    const element = frame.current
    if (!element || below === undefined) return
    const measure = () => setNarrow(element.offsetWidth > 0 && element.offsetWidth < below)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [below])
  return { frame, isNarrow }
}

export function MessageComposer({ conversationId, onSend, onTyping, chosen = 0, compact = false, compactBelow }: MessageComposerProps) {
  const conversation = useMessagingStore(({ conversations }) => conversations.find(({ id }) => id === conversationId))
  const members = conversation?.members
  const pending = useMessagingStore((state) => state.pendingDraft)
  const { meet } = usePeopleCalls()
  const [text, setText] = useDraft(conversationId)
  const [picker, setPicker] = useState<'emoji' | 'gif' | null>(null)
  const attach = useAttach(conversationId)
  const clarify = useClarify(conversationId, text, setText)
  const { frame, isNarrow } = useIsNarrow(compactBelow)
  const field = useRef<HTMLTextAreaElement>(null)
  const chooser = useRef<HTMLInputElement>(null)
  const buttons = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const own = field.current
    if (!own || !chosen || isEditableTarget(document.activeElement)) return
    own.focus()
    // Behind what was begun.
    own.setSelectionRange(own.value.length, own.value.length)
  }, [chosen])
  const isCompact = compact || isNarrow

  const write = (next: string) => {
    clarify.forget()
    setText(next)
    onTyping?.()
  }
  const mentions = useMentions(text, members ?? [], write)

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new draft is taken over
  useEffect(() => {
    if (pending?.conversationId !== conversationId) return
    // What the user has begun there stays.
    setText(text.trim() ? `${text.trimEnd()}\n\n${pending.text}` : pending.text)
    useMessagingStore.getState().setPendingDraft(null)
    field.current?.focus()
  }, [pending, conversationId])

  const canSend = (text.trim() !== '' || attach.attached !== null) && !attach.isUploading
  function send(): void {
    if (!canSend) return
    const { preview: _, ...attachment } = attach.attached ?? {}
    if (!onSend(text.trim(), attach.attached ? (attachment as MessageAttachment) : null)) return
    clarify.forget()
    setText('')
    attach.clear()
    setPicker(null)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // An Enter that ends a composition belongs to the word.
    if (event.nativeEvent.isComposing || mentions.onKeyDown(event)) return
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    send()
  }
  const { attachFile, isUploading } = attach
  // A file copied in the system's file manager comes so, and would else be typed by its name.
  const takeOffered = useRef<(event: Event) => void>(() => {})
  takeOffered.current = (event) => {
    const [file] = filesOfEvent(event) ?? []
    if (!file || isUploading) return
    event.preventDefault()
    void attachFile(new File([file.bytes as Uint8Array<ArrayBuffer>], file.name, { type: file.mimeType }))
  }
  useEffect(() => {
    const own = field.current
    const take = (event: Event) => takeOffered.current(event)
    own?.addEventListener(FILES_OFFERED, take)
    return () => own?.removeEventListener(FILES_OFFERED, take)
  }, [])
  const takeFile = (files: FileList | undefined, event: ClipboardEvent | DragEvent) => {
    const file = files?.[0]
    if (!file || attach.isUploading) return
    event.preventDefault()
    event.stopPropagation()
    void attach.attachFile(file)
    field.current?.focus()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: files can be dropped on it; the button does the same
    <div
      ref={frame}
      data-talk=""
      className={join(styles.write, isCompact && styles.compact)}
      onDragOver={(event) => event.dataTransfer.types.includes('Files') && event.preventDefault()}
      onDrop={(event) => takeFile(event.dataTransfer.files, event)}
    >
      {mentions.found.length > 0 && (
        <div role="listbox" aria-label="Mention" className={styles.mentions}>
          {mentions.found.map((member, index) => (
            <button
              key={member.accountId}
              type="button"
              role="option"
              aria-selected={index === mentions.index}
              tabIndex={-1}
              // Keeps the focus in the text.
              onMouseDown={(event) => {
                event.preventDefault()
                mentions.pick(member)
              }}
            >
              {memberName(member, member.handle)} <small>@{member.handle}</small>
            </button>
          ))}
        </div>
      )}
      {attach.error && (
        <p className={styles.error} role="alert">
          {attach.error}
        </p>
      )}
      {attach.attached && <AttachedChip attached={attach.attached} onRemove={attach.clear} />}
      <textarea
        ref={field}
        rows={isCompact ? 3 : 1}
        aria-label="Message"
        data-primary-input
        placeholder={attach.isRecording ? 'Recording… tap stop when done' : 'Write a message…'}
        value={text}
        onChange={(event) => write(event.target.value)}
        onKeyDown={onKeyDown}
        onPaste={(event) => takeFile(event.clipboardData.files, event)}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard in the text */}
      <div ref={buttons} className={styles.buttons} onMouseDown={keepFocus}>
        <IconButton
          icon="attach_file"
          label="Attach a file or image"
          disabled={attach.isUploading}
          onClick={() => chooser.current?.click()}
        />
        <IconButton
          icon="mood"
          label="Emoji"
          aria-expanded={picker === 'emoji'}
          onClick={() => setPicker(picker === 'emoji' ? null : 'emoji')}
        />
        <IconButton
          icon="gif_box"
          label="GIF"
          aria-expanded={picker === 'gif'}
          disabled={attach.isUploading}
          onClick={() => setPicker(picker === 'gif' ? null : 'gif')}
        />
        <IconButton
          icon={attach.isRecording ? 'stop_circle' : 'mic'}
          label={attach.isRecording ? 'Stop recording' : 'Record a voice note'}
          className={join(attach.isRecording && styles.recording)}
          disabled={attach.isUploading && !attach.isRecording}
          onClick={() => {
            void attach.record()
            if (attach.isRecording) field.current?.focus()
          }}
        />
        {meet && conversation && !compact && (
          <IconButton icon="video_call" label="Start a meeting" onClick={() => meetIn(conversation, meet)} />
        )}
        {text.trim() && (
          <IconButton
            icon={clarify.busy ? 'hourglass_empty' : clarify.isClarified ? 'undo' : 'auto_fix_high'}
            label={clarify.isClarified ? 'Revert to your original wording' : 'Clarify this draft before sending'}
            onClick={() => void clarify.run()}
          />
        )}
        {attach.isUploading && <small>Sending the file…</small>}
        <IconButton
          icon="arrow_upward"
          label="Send"
          className={join(styles.send, canSend && styles.ready)}
          disabled={!canSend}
          onClick={send}
        />
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        onChange={(event) => {
          const file = event.target.files?.[0]
          event.target.value = ''
          if (file) void attach.attachFile(file)
          // Otherwise Enter would open the chooser again instead of sending.
          field.current?.focus()
        }}
      />
      <LateDialog>
        {picker === 'emoji' && (
          <EmojiPicker
            anchor={buttons}
            onClose={() => setPicker(null)}
            onPick={(emoji) => {
              setPicker(null)
              write(text + emoji)
              field.current?.focus()
            }}
          />
        )}
        {picker === 'gif' && (
          <GifPicker
            anchor={buttons}
            onClose={() => setPicker(null)}
            onSelect={(url, description) => {
              setPicker(null)
              void attach.attachGif(url, description)
              field.current?.focus()
            }}
          />
        )}
      </LateDialog>
    </div>
  )
}
