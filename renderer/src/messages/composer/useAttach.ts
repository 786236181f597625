// What is attached to a message before it is sent: files, recordings and GIFs, each on the service first.
import { useEffect, useRef, useState } from 'react'
import { withLength } from '../../../../shared/meetings/webmLength.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { AttachmentKind, MessageAttachment } from '../../../../shared/service/messages.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { GrowingSound } from '../../lib/sound/growingSound.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { endStream, openMicrophone } from '../../meetings/index.ts'
import { holdAttachment } from '../message/attachments.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { type NewAttachment, uploadChatAttachment } from '../store/requests.ts'

export interface Attached extends MessageAttachment {
  /** What the page can show of it. */
  preview?: string
}

function kindOf(mime: string): AttachmentKind {
  if (mime === 'image/gif') return 'gif'
  if (mime.startsWith('image/')) return 'image'
  return mime.startsWith('video/') ? 'video' : 'file'
}
/** With its dot; empty without one. */
export const extensionOf = (name: string): string => (name.includes('.') ? name.slice(name.lastIndexOf('.')).toLowerCase() : '')

const KEY = 'zv.messages.attached'
/** What is attached and not sent yet, by conversation. */
function readAttached(): Record<string, Attached> {
  const kept = readStored(KEY)
  return isObject(kept) ? (kept as Record<string, Attached>) : {}
}
function keepAttached(conversationId: string, attached: Attached | null): void {
  const { [conversationId]: _, ...others } = readAttached()
  // What the page shows of it ends with the page.
  writeStored(KEY, attached ? { ...others, [conversationId]: { ...attached, preview: undefined } } : others)
}

async function keepInFiles({ bytes, name, mime }: NewAttachment): Promise<void> {
  await api.files.ingestBuffer({ buffer: bytes, originalName: name, mimeType: mime })
  showNotice({ text: 'Your voice note was not attached. It is in Files.', icon: 'mic' }, 9000)
}

interface Recording {
  recorder: MediaRecorder
  stream: MediaStream
}

export function useAttach(conversationId: string) {
  const [attached, show] = useState<Attached | null>(() => readAttached()[conversationId] ?? null)
  const setAttached = (next: Attached | null) => {
    show(next)
    keepAttached(conversationId, next)
  }
  const [isUploading, setUploading] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [recording, setRecording] = useState<Recording | null>(null)
  const isHere = useRef(true)
  const current = useRef<Recording | null>(null)
  current.current = recording

  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
      // A microphone that nobody sees must not stay open.
      const open = current.current
      if (open) endStream(open.stream)
    }
  }, [])

  /** True when it is attached. */
  async function upload(file: NewAttachment, words: string, more: Partial<MessageAttachment> = {}): Promise<boolean> {
    const { token } = useMessagingStore.getState()
    setUploading(true)
    setError(null)
    const stored = token ? await uploadChatAttachment(token, conversationId, file) : null
    if (!isHere.current) return false
    setUploading(false)
    if (!stored?.id) {
      setError(words)
      return false
    }
    const { id, sizeBytes = file.bytes.length } = stored
    const made: Attached = { kind: file.kind, id, name: file.name, mimeType: file.mime, sizeBytes, ...more }
    if (file.kind !== 'file') {
      const blob = new Blob([file.bytes as Uint8Array<ArrayBuffer>], { type: file.mime })
      holdAttachment(id, blob)
      if (file.kind !== 'voice') made.preview = URL.createObjectURL(blob)
    }
    setAttached(made)
    return true
  }

  /** Takes it away; what the page showed of it is released. */
  function clear(): void {
    if (attached?.preview) URL.revokeObjectURL(attached.preview)
    setAttached(null)
  }

  async function attachFile(file: File): Promise<void> {
    const mime = file.type || 'application/octet-stream'
    const bytes = await file.arrayBuffer().catch(() => null)
    if (!bytes) return setError('Could not upload that file.')
    await upload(
      { kind: kindOf(mime), name: file.name, mime, ext: extensionOf(file.name), bytes: new Uint8Array(bytes) },
      'Could not upload that file.',
    )
  }

  async function attachGif(url: string, description: string): Promise<void> {
    setError(null)
    setUploading(true)
    const found = await api.gif.fetch(url).catch(() => null)
    if (!isHere.current) return
    if (!found?.ok) {
      setUploading(false)
      return setError('Could not fetch that GIF.')
    }
    const name = description ? `${description.slice(0, 76)}.gif` : 'gif.gif'
    await upload({ kind: 'gif', name, mime: 'image/gif', ext: '.gif', bytes: found.bytes }, 'Could not attach that GIF.', {
      name: description || 'GIF',
    })
  }

  async function record(): Promise<void> {
    if (recording) return recording.recorder.stop()
    setError(null)
    const stream = await openMicrophone().catch(() => null)
    if (!isHere.current) return stream ? endStream(stream) : undefined
    if (!stream) return setError('Microphone is not available.')
    const slices: Blob[] = []
    const startedAt = Date.now()
    try {
      const recorder = new MediaRecorder(stream)
      const mime = recorder.mimeType || 'audio/webm'
      recorder.ondataavailable = ({ data }) => data.size > 0 && slices.push(data)
      const growing = new GrowingSound(slices, mime)
      recorder.onstop = async () => {
        endStream(stream)
        growing.stop()
        setRecording(null)
        const durationMs = Date.now() - startedAt
        const bytes = withLength(new Uint8Array(await new Blob(slices).arrayBuffer()), durationMs)
        const file = { kind: 'voice' as const, name: 'voice-note.webm', mime, ext: '.webm', bytes }
        const isAttached = isHere.current && (await upload(file, 'Could not save the voice note.', { name: 'Voice note', durationMs }))
        // Nobody says it all again.
        if (!isAttached) await keepInFiles(file)
        await growing.forget()
      }
      recorder.start(250)
      setRecording({ recorder, stream })
    } catch {
      endStream(stream)
      setError('Microphone is not available.')
    }
  }

  return { attached, clear, isUploading, isRecording: recording !== null, error, attachFile, attachGif, record }
}
